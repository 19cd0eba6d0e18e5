/*
 * Checks how replies are queued, sent, refused and given back, against a store whose sending is
 * replaced by a stub. The stub notes the text, target and uploads of each call and leaves its
 * promise open; a test then settles the oldest open call through `answer`. So a test decides when
 * the service replies and can look at the composer in between. The notes and open calls are shared
 * by the tests, which is why each test has to settle what it has started.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { readDrafts } from '../../services/drafts';
import {
  changeMessageFiles,
  draftTo,
  messageDraft,
  messageFiles,
  replyTarget,
  setMessageDraft,
  setReplyTarget,
} from '../../store/message-drafts';
import { useA2AStore } from '../../store/useA2AStore';
import { resetUserData } from '../../store/user-reset';
import { sendReply } from './outgoing-replies';

const place = draftTo.conversation('c');
const answers: ((isSent: boolean) => void)[] = [];
const sent: string[] = [];
const targets: unknown[] = [];
const uploads: unknown[] = [];
/**
 * A reply reaches the stub only after some asynchronous steps, so this waits for an open call
 * before it settles the oldest one.
 */
const answer = async (isSent: boolean) => {
  await vi.waitFor(() => expect(answers).not.toHaveLength(0), 15_000);
  answers.shift()!(isSent);
};

beforeEach(async () => {
  // Loads the drafts of one user before each test; the last test goes on to another. The lists are
  // emptied in place because the stub and the tests hold the same arrays.
  await readDrafts('ada');
  sent.length = 0;
  targets.length = 0;
  uploads.length = 0;
  useA2AStore.setState({
    replyToConversation: (_id, text, _final, options) => {
      sent.push(text);
      targets.push(options?.replyToMessageId);
      uploads.push(options?.attachments);
      return new Promise((resolve) => answers.push(resolve));
    },
  });
});

test('sends one after another, and what cannot be sent comes back in its order', async () => {
  useA2AStore.setState({ selectedConversationId: 'c', messages: [] });
  const shown = () => useA2AStore.getState().messages.map(({ content }) => content);
  setMessageDraft(place, 'one');
  const replies = ['one', 'two', 'three'].map((text) => sendReply('c', text));
  // Nothing has been awaited yet: the composer is already empty and all three stand in the
  // conversation before the service has answered.
  expect([messageDraft(place), shown()]).toEqual(['', ['one', 'two', 'three']]);
  setMessageDraft(place, 'and four');
  await answer(true);
  // Refusing "two" also settles "three", which is given back without reaching the stub. Hence two
  // answers are enough for three replies, and `sent` holds only "one" and "two".
  await answer(false);
  expect(await Promise.all(replies)).toEqual([true, false, false]);
  expect([sent, messageDraft(place)]).toEqual([['one', 'two'], 'two\nthree\nand four']);
  expect(shown()).toEqual(['one']);
});

test('files leave with their reply, and come back with it', async () => {
  const file = { id: 'f', name: 'plan.pdf', size: 1, status: 'uploaded', uploadId: 'u' } as const;
  changeMessageFiles(place, () => [file]);
  const reply = sendReply('c', 'The plan');
  expect(messageFiles(place)).toEqual([]);
  await answer(false);
  await reply;
  expect([messageFiles(place), uploads]).toEqual([[file], [['u']]]);
});

test('a word to one of the two never goes to the other because it had to be sent again', async () => {
  setReplyTarget(place, { id: 'by-scout', from: '@ada/scout', content: 'Shall I accept?', created_at: '' });
  const replies = [sendReply('c', 'At most 900'), sendReply('c', 'Thank you!')];
  // The first reply has taken the target with it, so the second is written without one.
  expect(replyTarget(place)).toBeUndefined();
  await answer(false);
  expect(await Promise.all(replies)).toEqual([false, false]);
  // Both texts come back as one draft, and the target of the first returns with them. Sent again,
  // the text therefore still answers the same message.
  expect([messageDraft(place), replyTarget(place)?.id]).toEqual(['At most 900\nThank you!', 'by-scout']);
  const again = sendReply('c', 'At most 900');
  await answer(true);
  expect([await again, targets]).toEqual([true, ['by-scout', 'by-scout']]);
});

test('gives nothing to the next user', async () => {
  const reply = sendReply('c', 'For Robin alone');
  // The call must be open before the reset, so that the refusal arrives when another user is
  // already there.
  await vi.waitFor(() => expect(sent).toHaveLength(1), 15_000);
  resetUserData();
  await readDrafts('sam');
  await answer(false);
  await reply;
  expect(messageDraft(place)).toBe('');
});
