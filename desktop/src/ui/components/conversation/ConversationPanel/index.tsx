/*
 * Picks what fills the conversation area from the state of the app store: a loading line, the
 * start view, a notice for a session that can't be loaded, or the transcript with its composer. A
 * session counts as open when its id has an entry in the store, and the children that take a
 * session id get that checked one.
 */
import type { ClientEvent } from '../../../../shared/types';
import { useAppStore } from '../../../store/useAppStore';
import { PromptInput } from '../../PromptInput';
import { SpinnerLine } from '../../shared/Spinner';
import { Notice } from './EmptyTranscript';
import { GlobalErrorLine } from './GlobalErrorLine';
import { RunFailedBanner } from './RunFailedBanner';
import { StartView } from './StartView';
import { Transcript } from './Transcript';
import { useQuestionsElsewhere } from './useQuestionsElsewhere';
import { WorkingLine } from './WorkingLine';
import './conversation-panel.css';

export interface ConversationPanelProps {
  sendEvent: (event: ClientEvent) => void;
  /** A new value gives a fresh start card. */
  startCardKey?: string;
}

/** The main view of the conversations tab: a session's transcript with its composer, or the start of a new one. */
export function ConversationPanel({ sendEvent, startCardKey = 'new-task' }: ConversationPanelProps) {
  // Read through the session's own entry, so an active id without one gives undefined and leads to
  // the start view once the sessions are loaded.
  const sessionId = useAppStore(({ activeSessionId, sessions }) => sessions[activeSessionId ?? '']?.id);
  const isLoaded = useAppStore((state) => state.sessionsLoaded);
  // The store's flag brings up the start view at once, even before loading or with a session open.
  // Having no session counts only after loading, or the start view would flash up before the
  // sessions arrive.
  const isStartShown = useAppStore((state) => state.showStartModal) || (isLoaded && !sessionId);
  const title = useAppStore(({ sessions }) => sessions[sessionId ?? '']?.title);
  const isUnavailable = useAppStore(({ sessions }) => sessions[sessionId ?? '']?.unavailable ?? false);
  useQuestionsElsewhere();

  if (!isStartShown && !sessionId) {
    return (
      <div className="flex flex-1 items-center justify-center">
        <SpinnerLine text="Loading your sessions..." className="animate-late" />
      </div>
    );
  }

  // The session id as key mounts the banner and the transcript anew for each session, so no state
  // passes from one to the next. The composer's wrapper is relative because WorkingLine places
  // itself against its top edge.
  return (
    <section aria-label="Conversation" className="flex min-w-0 flex-1 flex-col low:overflow-y-auto">
      {!isStartShown && <h1 className="sr-only">{title || 'Conversation'}</h1>}
      {sessionId && <RunFailedBanner key={sessionId} sessionId={sessionId} />}
      {isStartShown || !sessionId ? (
        <StartView sendEvent={sendEvent} startCardKey={startCardKey} />
      ) : isUnavailable ? (
        <Unavailable sessionId={sessionId} />
      ) : (
        <>
          <Transcript key={sessionId} sessionId={sessionId} sendEvent={sendEvent} />
          <div className="relative shrink-0">
            <WorkingLine sessionId={sessionId} />
            <div className="mx-auto max-w-[50rem] px-4">
              <GlobalErrorLine className="mb-2" />
            </div>
            <PromptInput sendEvent={sendEvent} />
          </div>
        </>
      )}
    </section>
  );
}

/**
 * Takes the place of both transcript and composer, so nothing can be written here. An empty
 * message falls back to the general text.
 */
function Unavailable({ sessionId }: { sessionId: string }) {
  const message = useAppStore(({ sessions }) => sessions[sessionId]?.unavailableMessage);
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <Notice title="Conversation unavailable">
        {message || 'This conversation can no longer be loaded from the server.'}
      </Notice>
    </div>
  );
}
