/**
 * What the user has chosen and typed for a request, until it is answered. Where another device answers it first, their
 * own words go on as a message: also those that have left just after it, which nobody reads.
 */
import { reportHandled } from '../../../shared/report-handled';
import { ApiError } from '../../services/api-client';
import { fetchAnswer } from '../../services/chat-thread';
import { keepDraft, keptDraft } from '../../services/drafts';
import { joinPrompts } from './drafts';
import type { StoreAccess } from './store-access';

export interface AnswerDraft {
  choices: { labels: string[]; otherText: string }[];
  /** The words of the answer that has left. */
  sent?: string[];
}

export const answerDraftName = (toolUseId: string): string => `answer:${toolUseId}`;

/** The answer may be told of a moment before it can be read. */
const LOOKS = 3;
const PAUSE_MS = 1000;
/** As long as the service can't be asked, nobody can tell, and the words wait. */
const RETRY_MS = 5000;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Whether the agent has got these words. Without an answer they count as unread: nothing that was written is lost. */
async function isAnswer(words: string[], sessionId: string, toolUseId: string): Promise<boolean> {
  for (let looks = 0; looks < LOOKS && keptDraft(answerDraftName(toolUseId)); ) {
    try {
      const answer = await fetchAnswer(sessionId, toolUseId);
      if (answer) return words.every((text) => JSON.stringify(answer).includes(JSON.stringify(text)));
      looks += 1;
      await pause(PAUSE_MS);
    } catch (error) {
      reportHandled(error);
      if (error instanceof ApiError && error.status < 500) return false;
      await pause(RETRY_MS);
    }
  }
  return false;
}

/** The request is answered, here or elsewhere. */
export async function settleAnswerDraft({ get }: StoreAccess, sessionId: string, toolUseId: string): Promise<void> {
  const name = answerDraftName(toolUseId);
  const draft = keptDraft<AnswerDraft>(name);
  const words = (draft?.sent ?? draft?.choices.map(({ otherText }) => otherText) ?? []).filter((text) => text.trim());
  const isRead = draft?.sent !== undefined && words.length > 0 && (await isAnswer(words, sessionId, toolUseId));
  // It is told more than once that a request is answered; and the user may have left.
  if (!keptDraft(name)) return;
  keepDraft(name, undefined);
  if (words.length && !isRead) get().changeDraft(sessionId, (text) => joinPrompts(...words, text));
}
