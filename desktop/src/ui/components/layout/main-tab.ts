import type { LucideIcon } from 'lucide-react';
import type { AppTab } from '../../store/useAppStore';
import type { PanelContext } from '../panel/panel-subject';
import type { LoadComponent } from '../shared/OnDemand';
import type { SendEvent } from './useServerEvents';

/** What the layout gives each tab's list and page. */
export interface MainTabProps {
  /** Server events reach the page. */
  connected: boolean;
  sendEvent: SendEvent;
  startNewSession: () => void;
  /** Changes with each new session that the user begins. */
  startCardKey: string;
}

export interface MainTab {
  id: AppTab;
  /** On the rail, with its explanation while the pointer rests there. */
  title: string;
  description: string;
  icon: LucideIcon;
  /** How much waits for the user in it. */
  useCount?: () => number;
  /** By which the guided tour finds its button. */
  tourTarget?: string;
  /** At the lower end of the rail. */
  isAtEnd?: boolean;
  /** Beside the rail; without one its title stands there. */
  loadList?: LoadComponent<MainTabProps>;
  loadPage?: LoadComponent<MainTabProps>;
  /** Says what is missing as long as there is no page. */
  later?: string;
  /** What the right panel beside the page is about; without one there is no panel. */
  panelContext?: PanelContext;
}
