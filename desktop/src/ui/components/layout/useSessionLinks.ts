/**
 * Links that the operating system hands to the application: to a session, a marketplace post, a task's document or a
 * request that waits for a decision. Only the newest one counts; it stays until what it names can be shown.
 */
import { useEffect, useRef, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import type { DocumentTaskLink, SessionOpenPayload, StoredSession } from '../../../shared/types';
import { own } from '../../../shared/values';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';

interface LinkTargets {
  onOpenRequest?: (requestId: string) => void;
  onOpenDocumentTask: (target: DocumentTaskLink) => void;
}

const NO_LINK = { id: '', receivedAt: '' };

/**
 * Reads the store at the moment of the call and subscribes to nothing, so two calls in a row can
 * answer differently once an event has come between them.
 */
const holdsThread = (threadId: string | null | undefined): boolean =>
  Boolean(threadId && own(useAppStore.getState().sessions, threadId));

/**
 * Links enter through the first effect, wait in `pending`, and are acted on by the second. The
 * refs carry what must outlive a render, as answers arrive after the render that asked for them.
 */
export function useSessionLinks({ onOpenRequest, onOpenDocumentTask }: LinkTargets): void {
  const [pending, setPending] = useState<SessionOpenPayload | null>(null);
  // Subscribed, so the effect below runs again when the session turns up in the store while its
  // lookup is still under way.
  const isHeld = useAppStore(({ sessions }) => Boolean(pending?.threadId && own(sessions, pending.threadId)));
  const latest = useRef(NO_LINK);
  const handledId = useRef<string | null>(null);
  // The effect below also runs again when a callback changes; without this mark each run would
  // begin another lookup for the same link.
  const resolvingId = useRef<string | null>(null);

  useEffect(() => {
    const links = desktopBridge()?.sessionLink;
    if (!links) return;
    let isOver = false;
    const take = (link: SessionOpenPayload | null) => {
      // The answer of getPending and the opened links come in any order. If a link of 10:05 was
      // taken and getPending then answers with one of 10:03, the older is dropped; equal times
      // pass.
      if (isOver || !link || link.receivedAt < latest.current.receivedAt) return;
      latest.current = link;
      // The same link coming by both ways keeps the held object, so the state does not change and
      // nothing is run twice.
      setPending((held) => (held?.id === link.id ? held : link));
    };
    links.getPending().then(take, (error: unknown) => {
      reportHandled(error);
    });
    const unsubscribe = links.onOpen(take);
    return () => {
      isOver = true;
      unsubscribe();
      // An answer under way is no longer anybody's.
      latest.current = NO_LINK;
    };
  }, []);

  useEffect(() => {
    if (!pending || pending.id === handledId.current) return;
    const { id, threadId, publicationId, documentTask, requestId } = pending;

    const finish = () => {
      handledId.current = id;
      setPending((held) => (held?.id === id ? null : held));
      desktopBridge()
        ?.sessionLink?.clearPending(id)
        .catch((error: unknown) => reportHandled(error));
    };
    const finishThread = (session?: StoredSession | null, errorText?: string) => {
      // The session may have come by itself while it was looked up: it is open, or the user has gone on to another.
      if (latest.current.id !== id || handledId.current === id) return;
      showThread(threadId, session, errorText);
      finish();
    };

    // The first target found wins: listing, document task, request, then thread.
    if (publicationId) {
      useAppStore.getState().openMarketplaceListing(publicationId);
      finish();
    } else if (documentTask) {
      onOpenDocumentTask(documentTask);
      finish();
    } else if (requestId) {
      // Not finished, so the link stays pending and is taken up when a handler is passed.
      if (!onOpenRequest) return;
      onOpenRequest(requestId);
      finish();
    } else if (!threadId || isHeld) {
      finishThread();
    } else if (resolvingId.current !== id) {
      resolvingId.current = id;
      // Without a bridge the answer is null, which ends in the same notification as a session that
      // was not found.
      const lookUp = desktopBridge()?.sessionLink?.resolve(threadId) ?? Promise.resolve(null);
      lookUp
        .then(
          (session) => finishThread(session),
          (error: unknown) => {
            reportHandled(error);
            finishThread(null, 'Kavu could not open this project session. Try again.');
          },
        )
        .finally(() => {
          // A newer link may have put its own mark here meanwhile, which must stay.
          if (resolvingId.current === id) resolvingId.current = null;
        });
    }
  }, [pending, isHeld, onOpenRequest, onOpenDocumentTask]);
}

function showThread(threadId: string | null, session?: StoredSession | null, errorText?: string): void {
  const app = useAppStore.getState();
  app.setActiveTab('conversations');
  if (!threadId) return;
  // Must come before the session is made active, so that the store has been told of it by then.
  if (session && !holdsThread(threadId)) app.handleServerEvent({ type: 'session.created', payload: { session } });
  if (session || holdsThread(threadId)) {
    app.setActiveSessionId(threadId);
    return;
  }
  const message = errorText ?? 'This project session is not available for this Kavu account.';
  const { addNotification, openNotifications } = usePanelStore.getState();
  addNotification({ type: 'error', message, dismissed: false });
  openNotifications();
}
