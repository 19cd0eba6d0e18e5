import { beforeEach, expect, test, vi } from 'vitest';
import { readDrafts } from '../../services/drafts';
import { draftTo, messageDraft, setMessageDraft } from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { resetUserData } from '../../store/user-reset';
import { sendReply } from './outgoing-replies';

const place = draftTo.conversation('c');
const answers: ((isSent: boolean) => void)[] = [];
const sent: string[] = [];
const answer = async (isSent: boolean) => {
  await vi.waitFor(() => expect(answers).not.toHaveLength(0));
  answers.shift()!(isSent);
};

beforeEach(async () => {
  await readDrafts('ada');
  sent.length = 0;
  useA2AStore.setState({
    replyToConversation: (_id, text) => {
      sent.push(text);
      return new Promise((resolve) => answers.push(resolve));
    },
  });
});

test('sends one after another, and what cannot be sent comes back in its order', async () => {
  setMessageDraft(place, 'one');
  const replies = ['one', 'two', 'three'].map((text) => sendReply('c', text, {}));
  expect(messageDraft(place)).toBe('');
  setMessageDraft(place, 'and four');
  await answer(true);
  await answer(false);
  expect(await Promise.all(replies)).toEqual([true, false, false]);
  expect([sent, messageDraft(place)]).toEqual([['one', 'two'], 'two\nthree\nand four']);
});

test('gives nothing to the next user', async () => {
  const reply = sendReply('c', 'For Robin alone', {});
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  resetUserData();
  await readDrafts('sam');
  await answer(false);
  await reply;
  expect(messageDraft(place)).toBe('');
});
