import { useShallow } from 'zustand/react/shallow';
import type { PanelTab } from '../../../shared/types';
import { usePanelStore } from '../../store/usePanelStore';
import { FIXED_TABS, type FixedTab } from './fixed-tabs';
import type { PanelSubject } from './panel-subject';

/** All that the panel can show at the moment, in the order of its strip. */
export function usePanelTabs(subject: PanelSubject): (PanelTab | FixedTab)[] {
  return usePanelStore(
    useShallow((panel) =>
      subject.context ? [...panel.jsonTabs, ...FIXED_TABS.filter((tab) => tab.isPresent(subject, panel))] : [],
    ),
  );
}
