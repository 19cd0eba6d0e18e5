/*
 * Puts the side panel together: the tab strip, the refresh and close buttons, and the body of the
 * current tab. Which tabs there are follows from the subject, while the panel store holds whether
 * the panel is open and which tab was chosen. With enough room it is a column of adjustable width;
 * without, it is laid over the page. Fixed tabs load their own view, and tabs from agents go
 * through PanelTabContent.
 */
import { X } from 'lucide-react';
import { type RefCallback, useEffect, useState } from 'react';
import { useRoom } from '../../../lib/room';
import { useA2AStore } from '../../../store/useA2AStore';
import { usePanelStore } from '../../../store/usePanelStore';
import { WORKSPACE_FILES_TAB } from '../../../store/usePanelStore/slice';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { ErrorBoundary } from '../../shared/ErrorBoundary';
import { handFocusToOpener } from '../../shared/focus-handover';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { OnDemand } from '../../shared/OnDemand';
import { Tooltip } from '../../shared/Tooltip';
import { WidthHandle } from '../../shared/WidthHandle';
import { isAlwaysOpen, type PanelContext, usePanelSubject } from '../panel-subject';
import { usePanelTabs } from '../usePanelTabs';
import { PanelTabContent } from './PanelTabContent';
import { PANEL_BODY_ID, PanelTabStrip } from './PanelTabStrip';
import { RefreshTabButton } from './RefreshTabButton';

/**
 * The handle works within the minimum and maximum, but the column's CSS also leaves 20rem for its
 * neighbour. With a root font of 16px and a container of 1000px, a chosen width of 800 is drawn as
 * 680.
 */
export const RIGHT_PANEL_DEFAULT_WIDTH = 340;
export const RIGHT_PANEL_MIN_WIDTH = 280;
export const RIGHT_PANEL_MAX_WIDTH = 800;

/** Whoever has opened it from the page that it covers goes on in it, and comes back when it closes. */
const comeUp: RefCallback<HTMLElement> = (panel) => {
  // This has to run before focus() below, while the element that opened the panel may still have
  // the focus. The callback is a module constant, so React runs it once per mount and not at each
  // render; the returned function is its cleanup.
  const comeBack = handFocusToOpener(panel);
  // Focus moves only when the panel lies over the page and the focused element is within the
  // panel's parent. In a column beside the page, the user's focus stays where it is.
  const isCovered = panel?.matches('[data-covers]') && panel.parentElement?.contains(document.activeElement);
  if (isCovered) panel?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
  return comeBack;
};

/** The column beside a conversation and its like: files, what agents put there, alerts. */
export function RightPanel({ context = 'chat' }: { context?: PanelContext }) {
  const isOpen = usePanelStore((state) => state.isOpen);
  const activeTabId = usePanelStore((state) => state.activeTabId);
  const closePanel = usePanelStore((state) => state.closePanel);
  // Kept in this component, which stays mounted while it renders null, so the width outlasts
  // closing and reopening the panel.
  const [width, setWidth] = useState(RIGHT_PANEL_DEFAULT_WIDTH);
  const subject = usePanelSubject(context);
  const tabs = usePanelTabs(subject);
  const { sessionId } = subject;
  useEffect(() => {
    if (sessionId) void useA2AStore.getState().loadLinkedConversations(sessionId);
  }, [sessionId]);
  const hasRoom = useRoom(({ forPanel }) => forPanel);
  // Without room the panel would cover the page, so there it can be closed whatever the subject
  // says. This also decides whether the close button is drawn.
  const alwaysOpen = hasRoom && isAlwaysOpen(subject);
  useEffect(() => {
    // Opens the panel at the project files only if it is closed. A panel that is already open
    // keeps its tab.
    if (alwaysOpen && !isOpen) usePanelStore.setState({ activeTabId: WORKSPACE_FILES_TAB, isOpen: true });
  }, [alwaysOpen, isOpen]);

  // The chosen tab can disappear, as Alerts does once its last entry is dismissed. The first tab
  // then stands in, without a change to activeTabId in the store. With no tabs at all this is
  // undefined and the panel is not drawn.
  const shown = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  if (!isOpen || !shown) return null;
  // The body is keyed by the tab's id, so a switch mounts a new ErrorBoundary and a failure in one
  // tab isn't carried into the next. Having "load" is what tells a fixed tab from an agent's.
  return (
    <aside
      ref={comeUp}
      // The control of the page by agents finds the panel by this name.
      id="right-panel"
      aria-label="Panel"
      data-covers={hasRoom ? undefined : ''}
      style={{ width: hasRoom ? width : undefined }}
      className={mergeClassNames(
        'flex flex-col bg-panel low:overflow-y-auto',
        hasRoom ? 'relative max-w-[max(17.5rem,calc(100%-20rem))] shrink-0 border-l border-line' : 'absolute inset-0',
      )}
    >
      {hasRoom && (
        <WidthHandle
          label="Panel width"
          edge="left"
          width={width}
          min={RIGHT_PANEL_MIN_WIDTH}
          max={RIGHT_PANEL_MAX_WIDTH}
          onWidth={setWidth}
        />
      )}
      <header className="flex shrink-0 items-start gap-1 border-b border-line p-1.5">
        <PanelTabStrip tabs={tabs} shownId={shown.id} />
        <RefreshTabButton tabId={shown.id} subject={subject} />
        {!alwaysOpen && (
          <Tooltip text="Close panel" side="bottom">
            <Button variant="panel-ghost" size="icon" aria-label="Close panel" onClick={closePanel}>
              <X size={15} aria-hidden="true" />
            </Button>
          </Tooltip>
        )}
      </header>
      <div
        key={shown.id}
        id={PANEL_BODY_ID}
        role="tabpanel"
        aria-label={shown.label}
        className="flex min-h-0 flex-1 low:min-h-low-view flex-col"
      >
        <ErrorBoundary fallback={<EmptyState fill title="This could not be shown" />}>
          {'load' in shown ? (
            <OnDemand load={shown.load} props={{ ...subject, tabId: shown.id }} />
          ) : (
            <PanelTabContent tab={shown} />
          )}
        </ErrorBoundary>
      </div>
    </aside>
  );
}
