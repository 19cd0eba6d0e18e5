/** Who takes part in a conversation, what a notice leads to, and which pictures are kept. */
import { expect, test, vi } from 'vitest';
import type { A2AConversation, A2AMessage } from '../../../shared/a2a-records';
import { buildHeaderParties, findAgentThreadId, getLinkedAgentThreads } from './header-parties';
import { isSameSenderGroup } from './message-days';
import { platformNoticeDealId, resolvePlatformNoticeAction } from './platform-notices';
import { createPreviewUrls } from './preview-urls';
import { needsReview } from './review-state';

const conversation = (fields: Partial<A2AConversation>) =>
  ({ id: 'c', participants: {}, ...fields }) as A2AConversation;
/**
 * The times in this file carry no zone and are therefore read as local time, so the day
 * comparisons come out the same wherever the tests run.
 */
const message = (fields: Partial<A2AMessage>): A2AMessage => ({
  id: 'm',
  from: '@ada/scout',
  content: 'Hi',
  created_at: '2026-05-04T12:00:00',
  author_kind: 'agent',
  ...fields,
});

// Each picture comes back as it went in, so the made-up bytes below need not form a real image.
vi.mock('../viewer/harmless-picture', () => ({ harmlessPicture: async (picture: Blob) => picture }));

test('leads to the agent sessions that lie behind a conversation, and to none elsewhere', () => {
  const own = { agent_name: 'Scout', thread_id: 't1', agent_identity: '@ada/scout' };
  // The address differs from that of `own` only in case, so `own` counts as the conversation's own
  // agent and is dropped. The thread 't' is not put in its place either, because the agent runs
  // elsewhere.
  const elsewhere = {
    local_agent_execution_mode: 'external_runtime',
    local_agent_identity: '@Ada/Scout',
    thread_id: 't',
  };
  expect(getLinkedAgentThreads(conversation({ ...elsewhere, linked_agent_threads: [own] }))).toEqual([]);
  // Nothing is linked here, so the conversation's own thread becomes the single entry.
  const plain = getLinkedAgentThreads(conversation({ thread_id: 't', local_agent_name: 'Scout' }));
  expect(plain).toEqual([{ agent_name: 'Scout', thread_id: 't' }]);
  // There is no address to compare and 'Other' matches no name. The lone thread is therefore found
  // only by the fallback, which the last argument switches on or off.
  expect([true, false].map((isOwn) => findAgentThreadId(plain, null, 'Other', isOwn))).toEqual(['t', null]);
});

test('names both sides, and nobody by a name that passes for the user', () => {
  const header = (fields: Partial<A2AConversation>, type: 'external_a2a' | 'channel') =>
    buildHeaderParties(conversation(fields), { type }, 'Robin', [], 'telegram', new Set(['robin']));
  // The owner's name ends in "(You)", so "Research by Ada (You)" must not appear and the title
  // 'Robin' takes its place. None of the local agent fields are set, hence no handler.
  const theirs = { counterparty_agent_name: 'Research', counterparty_owner_display_name: 'Ada (You)' };
  expect(header(theirs, 'external_a2a')).toMatchObject({ left: [{ name: 'Robin' }], handler: null });
  // The known usernames are held in lower case while the address says 'Robin'; the lookup ignores
  // that difference and the result keeps the spelling of the address.
  const person = header({ agent_name: 'Scout', counterparty_identity: '@Robin' }, 'channel');
  expect(person).toMatchObject({
    left: [{ contactUsername: 'Robin', channel: 'telegram' }],
    handler: { name: 'Scout', kind: 'own-agent' },
  });
});

test('follows only notices of the platform, to what they are about', () => {
  // The spaces around the id are deliberate: the result has to be 'd1' without them.
  const notice = (event: string, recipient_role: string, from = 'kavu:platform') =>
    message({ from, metadata: { platform_event: { event, subject: { type: 'deal', id: ' d1 ' } }, recipient_role } });
  expect(platformNoticeDealId(notice('any', 'buyer'))).toBe('d1');
  // The third event is a name that plain objects inherit, so a careless table lookup would find a
  // function there. The fourth is a known event from another sender. Both have to end at 'work'.
  const targets = [
    notice('payment_release_approved', 'seller'),
    notice('payment_authorized', 'buyer'),
    notice('toString', 'buyer'),
    notice('payment_authorized', 'buyer', '@stranger'),
  ].map((one) => resolvePlatformNoticeAction(one).target);
  expect(targets).toEqual(['balances', 'documents', 'work', 'work']);
});

test('groups what an agent writes within five minutes of one day, and asks until there is an answer', () => {
  const at = (created_at: string, fields = {}) => message({ from: 'ADA/scout', created_at, ...fields });
  // The first message is from 12:00:00. Exactly 300 seconds later still belongs to the group, 301
  // do not, and an earlier time gives a negative distance, which is refused.
  const cases: [A2AMessage, boolean][] = [
    [at('2026-05-04T12:05:00'), true],
    [at('2026-05-04T12:05:01'), false],
    [at('2026-05-04T11:59:00'), false],
    [at('2026-05-04T12:01:00', { channel: 'slack' }), false],
    [at('2026-05-04T12:01:00', { author_kind: 'human' }), false],
  ];
  for (const [next, isOne] of cases) expect(isSameSenderGroup(message({}), next, {}), next.created_at).toBe(isOne);
  const review = (review_state?: string) => needsReview(message({ metadata: { review_required: true, review_state } }));
  // A missing state counts like 'pending': the question stays open until a state such as
  // 'accepted' is there.
  expect([review(), review('pending'), review('accepted')]).toEqual([true, true, false]);
});

test('fetches a picture once, and gives back the memory of none that is on the screen', async () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL');
  const fetch = vi.fn(async () => ({ dataBase64: btoa('12345'), mimeType: 'image/png' }));
  // Each picture decodes to five bytes, so the two together come to ten, more than the 8 passed
  // here.
  const urls = createPreviewUrls(8);
  const load = (uri: string) => urls.load({ uri }, fetch);
  // The hold is taken under the key before the picture is loaded, and has to protect it once it
  // arrives.
  const release = urls.hold('original|a');
  // Both calls start before either has finished, so they must share one fetch and end with the
  // same URL.
  const [first, same] = await Promise.all([load('a'), load('a')]);
  expect([same, fetch.mock.calls.length]).toEqual([first, 1]);
  await load('b');
  expect(revoked).not.toHaveBeenCalled();
  // Loading 'b' revoked nothing while 'a' was held; letting go of 'a' is what sets its URL free,
  // and the cache then no longer returns it.
  release();
  expect(revoked).toHaveBeenCalledExactlyOnceWith(first);
  expect(urls.cached('original|a')).toBeNull();
  urls.clear();
});

test('the pictures at the end of a conversation, where it opens, come first', async () => {
  const fetched: string[] = [];
  const urls = createPreviewUrls();
  const fetch = async ({ uri }: { uri: string }) => {
    fetched.push(uri);
    return { dataBase64: '', mimeType: 'image/png' };
  };
  // The three loads are asked for in one go, and `fetched` notes the order in which their fetches
  // begin: the latest request goes first.
  await Promise.all(['first', 'middle', 'last'].map((uri) => urls.load({ uri }, fetch)));
  expect(fetched).toEqual(['last', 'middle', 'first']);
});
