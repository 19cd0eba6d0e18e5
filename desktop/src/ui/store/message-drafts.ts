/** What someone writes to a conversation or to an address, until it is sent: `useMessageDraft(draftTo.conversation(id))`. */
import { create } from 'zustand';
import { normalizeAddress } from '../../shared/agent-address';
import { keepDraft, keptDrafts, onDraftsRead } from '../services/drafts';
import { registerUserReset } from './user-reset';

const KIND = 'message';

export const draftTo = {
  conversation: (id: string): string => `conversation/${id}`,
  address: (address: string): string => `address/${normalizeAddress(address)}`,
};

const useDrafts = create<{ texts: ReadonlyMap<string, string> }>()(() => ({ texts: new Map() }));

export const messageDraft = (place: string): string => useDrafts.getState().texts.get(place) ?? '';

export function setMessageDraft(place: string, text: string): void {
  useDrafts.setState(({ texts }) => ({ texts: new Map(texts).set(place, text) }));
  keepDraft(`${KIND}:${place}`, text);
}

export function useMessageDraft(place: string): [text: string, setText: (text: string) => void] {
  const text = useDrafts(({ texts }) => texts.get(place) ?? '');
  return [text, (next) => setMessageDraft(place, next)];
}

onDraftsRead(() => useDrafts.setState({ texts: new Map(keptDrafts<string>(KIND)) }));
registerUserReset(() => useDrafts.setState({ texts: new Map() }));
