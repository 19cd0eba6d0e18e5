/** What someone writes to a conversation or to an address, until it is sent: `useMessageDraft(draftTo.conversation(id))`. */
import { create } from 'zustand';
import type { A2AMessage } from '../../shared/a2a-records';
import { normalizeAddress } from '../../shared/agent-address';
import { keepDraft, keptDrafts, onDraftsRead } from '../services/drafts';
import { registerUserReset } from './user-reset';

export const draftTo = {
  conversation: (id: string): string => `conversation/${id}`,
  address: (address: string): string => `address/${normalizeAddress(address)}`,
  /** What goes with the answer to a request. */
  request: (conversationId: string, messageId = ''): string => `request/${conversationId}/${messageId}`,
};

function draftsOf<Value>(kind: string) {
  const useDrafts = create<{ byPlace: ReadonlyMap<string, Value | undefined> }>()(() => ({ byPlace: new Map() }));
  onDraftsRead(() => useDrafts.setState({ byPlace: new Map(keptDrafts<Value>(kind)) }));
  registerUserReset(() => useDrafts.setState({ byPlace: new Map() }));
  return {
    get: (place: string): Value | undefined => useDrafts.getState().byPlace.get(place),
    set: (place: string, value: Value | undefined): void => {
      useDrafts.setState(({ byPlace }) => ({ byPlace: new Map(byPlace).set(place, value) }));
      keepDraft(`${kind}:${place}`, value);
    },
    use: (place: string): Value | undefined => useDrafts(({ byPlace }) => byPlace.get(place)),
  };
}

const texts = draftsOf<string>('message');

export const messageDraft = (place: string): string => texts.get(place) ?? '';
export const setMessageDraft = texts.set;

export function useMessageDraft(place: string): [text: string, setText: (text: string) => void] {
  return [texts.use(place) ?? '', (text) => texts.set(place, text)];
}

/**
 * The message that a draft answers. It stays with the text: a word to one's own agent would else go to the other side.
 */
const targets = draftsOf<A2AMessage>('reply-target');

export const replyTarget = targets.get;
export const useReplyTarget = targets.use;

/** Of a long message only the beginning is shown. */
export const setReplyTarget = (place: string, message: A2AMessage | undefined): void =>
  targets.set(place, message && { ...message, content: message.content.slice(0, 200), metadata: null });
