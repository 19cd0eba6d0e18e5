/*
 * Lists the prompts of the open session that are still waiting, each with a button to cancel it
 * and, when a retry is offered, one to try again. Prompts come from the store through
 * `waitingPrompts`; the two hooks at the end run the requests and keep track of what is under way.
 * Both clear the global error before they start and put their own failure there. One effect
 * reports lost focus, another scrolls to the newest row.
 */
import { Check, RotateCcw, X } from 'lucide-react';
import { memo, useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { formatCount } from '../../lib/format';
import { retryChatTurn } from '../../services/chat-thread';
import { type QueuedPrompt, useAppStore } from '../../store/useAppStore';
import { Button } from '../shared/Button';
import { Spinner } from '../shared/Spinner';
import { isRetryOffered } from './retry-offer';
import { waitingPrompts } from './waiting-prompts';
import { withdrawPrompt } from './withdraw-prompt';

interface QueuedPromptsProps {
  /** Called when a row has taken the focus with it. */
  onFocusLost: () => void;
}

/** What the user has written while the agent works, with the ways to take it back or to get a failed turn going. */
export const QueuedPrompts = memo(function QueuedPrompts({ onFocusLost }: QueuedPromptsProps) {
  const sessionId = useAppStore(({ activeSessionId }) => activeSessionId);
  // `useShallow` hands back the previous array while its items are the same, so the effect on
  // `prompts` doesn't run for unrelated changes in the store.
  const prompts = useAppStore(useShallow((state) => waitingPrompts(state.sessions[state.activeSessionId ?? ''])));
  const canRetry = useAppStore((state) => isRetryOffered(state.sessions[state.activeSessionId ?? '']));
  const { isRetrying, retry } = useRetry(sessionId);
  const { cancelling, cancel } = useCancel(sessionId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows go when the prompts change.
  useEffect(() => {
    // When a focused element is removed, the browser makes the body the active element. The same
    // is true when nothing had the focus before, so `onFocusLost` can also be called without a row
    // having gone.
    if (document.activeElement === document.body) onFocusLost();
  }, [prompts, onFocusLost]);

  const list = useRef<HTMLUListElement>(null);
  // Only the last id decides about scrolling. With rows a, b and c, cancelling a leaves the list
  // where it is, while a new d scrolls it to the end.
  const newestId = prompts.at(-1)?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the user has just sent comes into sight.
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [newestId]);

  // Stands after the hooks, because React needs them to run in the same order on every render,
  // with or without prompts.
  if (prompts.length === 0) return null;
  return (
    // Half a row tells that there are more.
    <ul ref={list} aria-label="Queued messages" className="mb-1.5 flex max-h-36 flex-col overflow-y-auto">
      {prompts.map(({ id, content, confirmed, resources }) => (
        <li
          key={id}
          className="flex h-8 shrink-0 animate-appear items-center gap-2 rounded-lg pr-1 pl-3 text-base text-ink-600 hover:bg-ink-900/4"
        >
          {confirmed ? (
            <Check size={13} className="shrink-0 text-ink-500" aria-hidden="true" />
          ) : (
            <Spinner size={13} className="text-ink-500" />
          )}
          <span className="min-w-0 flex-1 truncate" title={content}>
            {content}
          </span>
          {resources?.length ? (
            <span className="shrink-0 text-ink-500">· {formatCount(resources.length, 'file')}</span>
          ) : null}
          {canRetry && (
            <Button
              variant="ghost-icon"
              size="icon-sm"
              aria-label={`Try queued messages again: ${content}`}
              disabled={isRetrying}
              onClick={retry}
            >
              {isRetrying ? <Spinner size={13} /> : <RotateCcw size={13} aria-hidden="true" />}
            </Button>
          )}
          <Button
            variant="ghost-icon"
            size="icon-sm"
            aria-label={`Cancel queued message: ${content}`}
            disabled={cancelling.has(id)}
            onClick={() => cancel(id)}
          >
            {cancelling.has(id) ? <Spinner size={13} /> : <X size={13} aria-hidden="true" />}
          </Button>
        </li>
      ))}
    </ul>
  );
});

/**
 * One flag serves all rows, since `retryChatTurn` takes the session and not a single prompt: a
 * press in one row disables the retry button in each of them.
 */
function useRetry(sessionId: string | null) {
  const [isRetrying, setRetrying] = useState(false);
  const retry = async () => {
    if (!sessionId || isRetrying) return;
    setRetrying(true);
    useAppStore.getState().setGlobalError(null);
    try {
      await retryChatTurn(sessionId);
    } catch (error) {
      reportHandled(error);
      useAppStore.getState().setGlobalError(errorText(error, 'Failed to try this thread again.'));
    } finally {
      setRetrying(false);
    }
  };
  return { isRetrying, retry };
}

/** Several prompts may be on their way back at once. */
function useCancel(sessionId: string | null) {
  const [cancelling, setCancelling] = useState<ReadonlySet<QueuedPrompt['id']>>(new Set());
  // Changes at once, whereas state is seen only after the next render. Two cancels between renders
  // therefore both end up in the set, and a second one for the same id is turned away.
  const underWay = useRef(new Set<string>());

  const cancel = async (id: string) => {
    if (!sessionId || underWay.current.has(id)) return;
    underWay.current.add(id);
    // React compares state by identity, so the set has to be copied; passing the same one again
    // would not bring a new render.
    setCancelling(new Set(underWay.current));
    useAppStore.getState().setGlobalError(null);
    try {
      await withdrawPrompt(sessionId, id);
    } catch (error) {
      reportHandled(error);
      useAppStore.getState().setGlobalError(errorText(error, 'Failed to cancel queued message.'));
    } finally {
      // Runs after a failure too, so that a prompt which is still listed can be cancelled again.
      underWay.current.delete(id);
      setCancelling(new Set(underWay.current));
    }
  };
  return { cancelling, cancel };
}
