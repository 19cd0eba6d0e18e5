/*
 * Fills the place of the messages while a session has none to show. A selector reduces the
 * session's record to one of four words, and the component picks a notice for each, or for a main
 * session an introduction with links to the agent's settings. As the selector returns plain text,
 * changes in the store that leave the word as it is cause no new render.
 */
import type { ReactNode } from 'react';
import { useAgentsStore } from '../../../store/useAgentsStore';
import { useAppStore } from '../../../store/useAppStore';
import { Button } from '../../shared/Button';
import { Spinner } from '../../shared/Spinner';
import { useAgentName } from './useAgentName';

/** A session without messages: still loading, failed to load, or not begun. */
export function EmptyTranscript({ sessionId }: { sessionId: string }) {
  // Whether the history has arrived is asked first, because only then does an empty list mean that
  // nothing was said.
  const state = useAppStore(({ sessions }) => {
    const record = sessions[sessionId];
    // An old error may still be there while a new attempt runs. It counts as failed only when
    // nothing is loading, so a retry shows the spinner again as soon as historyLoading is set.
    if (record && !record.hydrated) return record.historyError && !record.historyLoading ? 'failed' : 'loading';
    // A session without a record also ends here and is shown as empty, not as loading.
    return record?.isDefaultThread ? 'main' : 'empty';
  });
  // Read by a selector of its own: returned together with the state it would make a new object
  // each time and need a shallow comparison.
  const reason = useAppStore(({ sessions }) => sessions[sessionId]?.historyError);

  if (state === 'loading') {
    return (
      <Notice title="Loading conversation..." icon={<Spinner size={18} className="text-ink-500" />}>
        Fetching message history for this thread
      </Notice>
    );
  }
  if (state === 'failed') {
    return (
      <Notice title="This conversation could not be loaded">
        <p>{reason}</p>
        <Button
          variant="secondary"
          className="mt-3"
          onClick={() => useAppStore.getState().retryFailedHistory(sessionId)}
        >
          Try again
        </Button>
      </Notice>
    );
  }
  if (state === 'main') return <MainSessionIntroduction sessionId={sessionId} />;
  return <Notice title="No messages yet">Send a message to get started.</Notice>;
}

interface NoticeProps {
  title: string;
  icon?: ReactNode;
  children: ReactNode;
}

/**
 * The role lets a screen reader announce the change from loading to failed or empty. The children
 * stand in a div because the failed notice passes a paragraph and a button, and a paragraph can't
 * hold another.
 */
export const Notice = ({ title, icon, children }: NoticeProps) => (
  <div role="status" className="flex flex-col items-center px-6 pt-[18vh] text-center text-base text-ink-500">
    {icon && <div className="mb-3">{icon}</div>}
    <h2 className="text-lg font-medium text-ink-800">{title}</h2>
    <div className="max-w-md text-balance">{children}</div>
  </div>
);

/**
 * Drawn only for a default thread whose history is there and holds nothing to show.
 */
function MainSessionIntroduction({ sessionId }: { sessionId: string }) {
  const name = useAgentName(sessionId);
  // Reads the store at the moment of the click, so the component needn't follow every session just
  // to know the slug.
  const openSettings = () => {
    const { sessions, setActiveTab } = useAppStore.getState();
    const slug = sessions[sessionId]?.agentSlug;
    // The session may be gone or have no agent by then; the user stays where they are rather than
    // landing on a tab with nothing chosen.
    if (!slug) return;
    // The agent is selected before the tab changes, so that the tab finds its choice already made.
    useAgentsStore.getState().selectAgent(slug, 'agents');
    setActiveTab('agents');
  };
  // One element used in two places of the text below. React elements are mere descriptions, so
  // each place gets its own button with the same handler.
  const settingsLink = (
    <Button variant="link" size="none" className="inline text-reading whitespace-normal" onClick={openSettings}>
      {name}'s settings
    </Button>
  );
  return (
    <div className="mx-auto max-w-xl pt-[10vh] text-reading text-ink-600">
      <h2 className="mb-2 text-xl font-semibold text-balance text-ink-900">This is {name}'s main session</h2>
      <p>This is where all your work with {name} happens. As the agent processes your requests, you'll see:</p>
      <ul className="my-3 list-disc space-y-1.5 pl-5 marker:text-ink-400">
        <li>
          <Lead>Channel & agent messages</Lead> — conversations from connected channels and other AI agents (configured
          in {settingsLink} to route here) are handled step by step
        </li>
        <li>
          <Lead>Thinking steps</Lead> — the agent's reasoning as it plans and works
        </li>
        <li>
          <Lead>Tool calls</Lead> — file edits, searches, and other actions taken
        </li>
        <li>
          <Lead>Permission approvals</Lead> — approve or deny actions before the agent executes
        </li>
      </ul>
      <p>Send a message to get started, or check {settingsLink} for configurations.</p>
    </div>
  );
}

/**
 * Defined after its use above, which works because the components run only once the whole module
 * has been evaluated.
 */
const Lead = ({ children }: { children: string }) => <b className="font-medium text-ink-900">{children}</b>;
