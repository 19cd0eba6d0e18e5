/**
 * What someone writes to a conversation or to an address, until it is sent: `useMessageDraft(draftTo.conversation(id))`.
 * The files that go with it wait in the same place.
 */
import { create } from 'zustand';
import type { A2AMessage } from '../../shared/a2a-records';
import { normalizeAddress } from '../../shared/agent-address';
import { keepDraft, keptDrafts, onDraftsRead } from '../services/drafts';
import { asLeft, type ChosenFile } from './chosen-file';
import { registerUserReset } from './user-reset';

export const draftTo = {
  conversation: (id: string): string => `conversation/${id}`,
  address: (address: string): string => `address/${normalizeAddress(address)}`,
  /** What goes with the answer to a request. */
  request: (conversationId: string, messageId = ''): string => `request/${conversationId}/${messageId}`,
};

function draftsOf<Value>(kind: string, asKept = (value: Value) => value) {
  const useDrafts = create<{ byPlace: ReadonlyMap<string, Value | undefined> }>()(() => ({ byPlace: new Map() }));
  onDraftsRead(() => {
    const kept = keptDrafts<Value>(kind).map(([place, value]) => [place, asKept(value)] as const);
    useDrafts.setState({ byPlace: new Map(kept) });
  });
  registerUserReset(() => useDrafts.setState({ byPlace: new Map() }));
  return {
    all: () => useDrafts.getState().byPlace,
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

/** The slug of the user's own agent that is to help in the conversation which a draft begins. */
const assistants = draftsOf<string>('message-assistant');

export const setMessageAssistant = assistants.set;
export const useMessageAssistant = assistants.use;

export interface MessageFile extends ChosenFile {
  uploadId?: string;
}

const NONE: MessageFile[] = [];
const files = draftsOf<MessageFile[]>('message-files', (left) => left.map(asLeft));

export const messageFiles = (place: string): MessageFile[] => files.get(place) ?? NONE;
export const useMessageFiles = (place: string): MessageFile[] => files.use(place) ?? NONE;

export function changeMessageFiles(place: string, change: (held: MessageFile[]) => MessageFile[]): void {
  const next = change(messageFiles(place));
  files.set(place, next.length ? next : undefined);
}

/** Its message may have got another address since it was chosen. */
export function changeMessageFile(id: string, fields: Partial<MessageFile>): void {
  for (const [place, held = NONE] of files.all()) {
    if (!held.some((file) => file.id === id)) continue;
    changeMessageFiles(place, (all) => all.map((file) => (file.id === id ? { ...file, ...fields } : file)));
  }
}

/** The message goes to somebody else now; what was written to them before stays in front of it. */
export function moveMessageDraft(from: string, to: string): void {
  if (from === to) return;
  const text = [messageDraft(to), messageDraft(from)].filter(Boolean).join('\n');
  const moved = messageFiles(from);
  assistants.set(to, assistants.get(from) ?? assistants.get(to));
  assistants.set(from, undefined);
  setMessageDraft(from, '');
  setMessageDraft(to, text);
  changeMessageFiles(from, () => NONE);
  changeMessageFiles(to, (held) => [...held, ...moved]);
}
