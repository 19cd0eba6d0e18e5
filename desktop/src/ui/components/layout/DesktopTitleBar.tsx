/*
 * Draws the window's top bar with the application's name between two optional toggles. It keeps no
 * state: the layout passes what is open and what a click does, and a missing handler leaves its
 * button out altogether. The header is a drag region, so whatever should be clicked in it has to
 * be taken out of that region, as `TitleBarToggle` does.
 */
import { PanelLeft, PanelRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { desktopBridge } from '../../services/desktop-bridge';
import { Button } from '../shared/Button';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Tooltip } from '../shared/Tooltip';

interface DesktopTitleBarProps {
  sidebarCollapsed?: boolean;
  panelOpen?: boolean;
  /** Each toggle is there only where it has something to do. */
  onToggleSidebar?: () => void;
  onTogglePanel?: () => void;
}

/** The top of the window, by which it is moved. Where the system draws its window buttons into the page, they have room. */
export function DesktopTitleBar(props: DesktopTitleBarProps) {
  const { sidebarCollapsed = false, panelOpen = false, onToggleSidebar, onTogglePanel } = props;
  // The right padding is the width left beside the system's title bar area: in a window of 1200px
  // with an area from 0 to 1060px it is 140px. Without such an area the fallbacks give 100vw - 0 -
  // 100vw, so 8px remain. On `darwin`, also assumed when there is no bridge, the left padding
  // follows the area's start in the same way.
  return (
    <header
      data-platform={desktopBridge()?.platform ?? 'darwin'}
      className="drag-region relative z-20 flex h-9 shrink-0 items-center border-b border-line bg-panel pr-[max(8px,calc(100vw-env(titlebar-area-x,0px)-env(titlebar-area-width,100vw)))] pl-2 select-none data-[platform=darwin]:pl-[max(8px,env(titlebar-area-x,0px))]"
    >
      {onToggleSidebar && (
        <TitleBarToggle
          label={sidebarCollapsed ? 'Expand sidebar' : 'Collapse sidebar'}
          isOn={!sidebarCollapsed}
          onClick={onToggleSidebar}
        >
          <PanelLeft size={18} strokeWidth={1.75} aria-hidden="true" />
        </TitleBarToggle>
      )}
      <span className="truncate px-2 text-sm font-medium text-ink-500">Kavu by Halvane</span>
      {onTogglePanel && (
        <TitleBarToggle
          label={panelOpen ? 'Close panel' : 'Open panel'}
          isOn={panelOpen}
          onClick={onTogglePanel}
          className="ml-auto"
        >
          <PanelRight size={18} strokeWidth={1.75} aria-hidden="true" />
        </TitleBarToggle>
      )}
    </header>
  );
}

interface TitleBarToggleProps {
  label: string;
  isOn: boolean;
  onClick: () => void;
  className?: string;
  children: ReactNode;
}

/**
 * The button shows just an icon, so the label serves both as tooltip and as its name for screen
 * readers.
 */
const TitleBarToggle = ({ label, isOn, onClick, className, children }: TitleBarToggleProps) => (
  <Tooltip text={label} side="bottom">
    <Button
      variant="text"
      size="icon"
      aria-label={label}
      onClick={onClick}
      className={mergeClassNames('no-drag', isOn && 'text-accent hover:text-accent-hover', className)}
    >
      {children}
    </Button>
  </Tooltip>
);
