/** Prompts that have not been sent, and the files that go with them, are the user's drafts. */
import { keepDrafts, keptDrafts, onDraftsRead } from '../../services/drafts';
import { asLeft } from '../chosen-file';
import { draftsWithPrompt } from './drafts';
import type { AppData, AppState, PromptAttachment } from './types';
import type { UnheardPrompt } from './unheard-prompts';

interface AppStore {
  setState: (fields: Partial<AppData>) => void;
  subscribe: (listener: (state: AppState, before: AppState) => void) => void;
}

export function keepPrompts({ setState, subscribe }: AppStore): void {
  onDraftsRead(() => {
    const prompts = keptDrafts<string>('prompt');
    const attachments = keptDrafts<PromptAttachment[]>('attachments').map(([id, files]) => [id, files.map(asLeft)]);
    const { '': start = '', ...others } = Object.fromEntries(prompts);
    // Whoever was writing the first prompt of a new session last goes on there; else the latest session opens.
    const isStartLast = prompts.at(-1)?.[0] === '';
    const unheard = keptDrafts<UnheardPrompt>('sent').map(([id, left]) => [
      id,
      { ...left, isLeftBehind: !left.isReturned },
    ]);
    setState({
      unheardPrompts: Object.fromEntries(unheard),
      prompt: isStartLast ? start : '',
      drafts: start && !isStartLast ? { ...others, '': start } : others,
      attachments: Object.fromEntries(attachments),
    });
  });

  subscribe((state, before) => {
    if (state.unheardPrompts !== before.unheardPrompts) keepDrafts('sent', state.unheardPrompts);
    if (state.attachments !== before.attachments) keepDrafts('attachments', state.attachments);
    const isSame =
      state.prompt === before.prompt &&
      state.drafts === before.drafts &&
      state.activeSessionId === before.activeSessionId;
    if (!isSame) keepDrafts('prompt', draftsWithPrompt(state));
  });
}
