/*
 * Renders the session column: a button for a new project, the rows, and a search field below them.
 * Sessions pass from the app store through a lister that remembers its last result, are narrowed
 * by the query and end in a windowed list. Selecting and deleting a row go back out through the
 * store and `sendEvent`, while the query and the open menu are local. The menu is held as one
 * session id, so opening one row's menu closes another's. When no row is left, a fallback tells a
 * failed, a running and an empty load apart.
 */
import { Plus } from 'lucide-react';
import { type KeyboardEvent, useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useAppStore } from '../../store/useAppStore';
import type { MainTabProps } from '../layout/main-tab';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { MessageBox } from '../shared/MessageBox';
import { SearchField } from '../shared/SearchField';
import { RowWindow } from './RowWindow';
import { SessionListItem } from './SessionListItem';
import { agentNames, createSessionLister } from './session-list';
import { useVisiblePoll } from './useVisiblePoll';

/** Every session, newest first, with a field that narrows the list. */
export function SessionSidebar({ sendEvent, startNewSession }: MainTabProps) {
  // Passed as an initializer, so one lister lasts as long as the sidebar is mounted. A fresh one
  // in each render would have nothing to compare with and would return a new array every time.
  const [listSessions] = useState(createSessionLister);
  // The lister hands back its earlier array while no shown field has changed, so the selector's
  // result stays identical and streamed text does not redraw the sidebar.
  const sessions = useAppStore((state) => listSessions(state.sessions));
  const listError = useAppStore((state) => state.sessionListError);
  const activeSessionId = useAppStore((state) => state.activeSessionId);
  const setActiveSessionId = useAppStore((state) => state.setActiveSessionId);
  const agents = useAgentsStore((state) => state.agents);
  const agentsLoaded = useAgentsStore((state) => state.agentsLoaded);
  const [query, setQuery] = useState('');
  const [openMenuId, setOpenMenuId] = useState<string | null>(null);
  useCurrentAges();

  useEffect(() => {
    void useAgentsStore.getState().loadAgents();
  }, []);

  // Until `agentsLoaded` is true, a slug without a record is shown bare; after that it is labelled
  // as a deleted agent.
  const names = useMemo(() => agentNames(agents, agentsLoaded), [agents, agentsLoaded]);
  // Trimmed and lower-cased because `searchTextOf` gives lower case: " Mika " matches "y main
  // mika". Being deferred, the filtering may lag behind the typing instead of holding it up.
  const wanted = useDeferredValue(query.trim().toLowerCase());
  const listed = useMemo(
    () => (wanted ? sessions.filter((session) => names.searchTextOf(session).includes(wanted)) : sessions),
    [sessions, names, wanted],
  );
  // Looks at the filtered rows, so a search that hides the default thread puts the guidance marker
  // on the container instead.
  const hasMainRow = useMemo(() => listed.some((session) => session.isDefaultThread), [listed]);

  return (
    <section aria-label="Projects" className="flex min-h-0 flex-1 flex-col">
      <div className="p-2">
        <Button
          variant="panel-solid"
          size="none"
          className="h-8 w-full"
          onClick={startNewSession}
          data-app-guidance="project-create"
        >
          <Plus size={14} aria-hidden="true" />
          New Project
        </Button>
      </div>
      <div
        className="flex min-h-0 flex-1 flex-col low:min-h-max"
        data-app-guidance={hasMainRow ? undefined : 'project-main-session'}
      >
        {listError && sessions.length > 0 && (
          <MessageBox tone="error" className="mx-2 mb-2">
            <p className="pb-2">New sessions could not be loaded</p>
            <ListAgain sendEvent={sendEvent} />
          </MessageBox>
        )}
        {listed.length === 0 ? (
          <EmptyList isSearching={wanted !== ''} sendEvent={sendEvent} />
        ) : (
          <RowWindow
            items={listed}
            keyOf={(session) => session.id}
            rowHeight={52}
            label="Sessions"
            topKey={wanted}
            currentKey={activeSessionId}
          >
            {(session, isTabStop) => (
              <SessionListItem
                session={session}
                agentLabel={names.labelOf(session)}
                agentAvatarUrl={names.avatarUrlOf(session)}
                isActive={session.id === activeSessionId}
                isTabStop={isTabStop}
                onSelect={() => setActiveSessionId(session.id)}
                onDelete={() => {
                  // What an earlier attempt has failed with is being settled.
                  useAppStore.getState().setGlobalError(null);
                  // This only asks for the deletion. The row stays until the session is gone from
                  // the store.
                  sendEvent({ type: 'session.delete', payload: { sessionId: session.id } });
                }}
                isActionMenuOpen={session.id === openMenuId}
                onToggleActionMenu={() => setOpenMenuId((open) => (open === session.id ? null : session.id))}
                onCloseActionMenu={() => setOpenMenuId((open) => (open === session.id ? null : open))}
              />
            )}
          </RowWindow>
        )}
      </div>
      <div className="p-2">
        <SearchField label="Search threads" value={query} onChange={setQuery} onKeyDownCapture={keepOnEscape} />
      </div>
    </section>
  );
}

const NOT_LOADED = 'Your sessions could not be loaded';

/**
 * The order of the checks decides what is shown: nothing before the first load is done, then a
 * missed search, then an error, then a load under way. "No sessions yet" comes last, as it holds
 * only when none of the others does.
 */
function EmptyList({ isSearching, sendEvent }: { isSearching: boolean } & Pick<MainTabProps, 'sendEvent'>) {
  const isLoaded = useAppStore((state) => state.sessionsLoaded);
  const isComing = useAppStore((state) => state.sessionsComing);
  const error = useAppStore((state) => state.sessionListError);
  if (!isLoaded) return null;
  if (isSearching) {
    return <EmptyState title="No matching threads" text="Try a different search term or start a new conversation." />;
  }
  if (error) return <EmptyState title={NOT_LOADED} text={error} action={<ListAgain sendEvent={sendEvent} />} />;
  if (isComing) return <EmptyState title="Loading sessions" text="Your conversations will appear here." />;
  return <EmptyState title="No sessions yet" text="Start a new conversation to begin." />;
}

/** The service is asked by itself, too, but ever more seldom. */
const ListAgain = ({ sendEvent }: Pick<MainTabProps, 'sendEvent'>) => (
  <Button variant="secondary" size="sm" onClick={() => sendEvent({ type: 'session.list' })}>
    Try again
  </Button>
);

/** This search stays until it is edited, also when Escape is meant for something else. */
function keepOnEscape(event: KeyboardEvent): void {
  // Bound to the capture phase, so it runs before the field's own key handlers. Stopping the event
  // keeps it from them and from listeners further up, and preventing the default keeps the browser
  // from clearing the field.
  if (event.key !== 'Escape') return;
  event.preventDefault();
  event.stopPropagation();
}

/** "now" becomes "1m" without any event. */
function useCurrentAges(): void {
  const [, redraw] = useState(0);
  // The function must stay the same across renders. `useVisiblePoll` calls its action at once and
  // restarts when the action changes, so a new function per render would redraw, restart and
  // redraw without end.
  const [tick] = useState(() => () => redraw((count) => count + 1));
  useVisiblePoll(tick, 60_000);
}
