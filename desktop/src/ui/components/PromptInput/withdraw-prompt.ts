import { cancelQueuedPrompts } from '../../services/chat-thread';
import { isEchoed, useAppStore } from '../../store/useAppStore';

const TOO_LATE = 'The agent has already taken up this message.';

/**
 * Takes back a prompt that waits. The service can't withdraw one that is still on its way, and the agent would carry it
 * out after all: it is asked again once the prompt has arrived.
 */
export async function withdrawPrompt(sessionId: string, id: string): Promise<void> {
  const session = () => useAppStore.getState().sessions[sessionId];
  const find = () => session()?.queuedPrompts.find((prompt) => prompt.id === id);
  for (;;) {
    const hadArrived = find()?.confirmed;
    const { canceled_queue_item_ids: cancelled } = await cancelQueuedPrompts(sessionId, [id]);
    if (cancelled?.includes(id)) return useAppStore.getState().removeQueuedPrompts(sessionId, [id]);
    if (!hadArrived) await arrival(() => !find() || find()?.confirmed === true);
    if (hadArrived || isEchoed(session()?.messages ?? [], id)) throw new Error(TOO_LATE);
    // It was refused, and stands in the composer again.
    if (!find()) return;
  }
}

function arrival(hasArrived: () => boolean): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (!hasArrived()) return;
      unsubscribe();
      resolve();
    };
    const unsubscribe = useAppStore.subscribe(look);
    look();
  });
}
