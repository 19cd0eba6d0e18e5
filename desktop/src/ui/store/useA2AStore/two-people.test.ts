/** Two people write to each other through the real service, each with a store of their own, while connections break. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type LocalService, startService } from '../../../../../service';
import { randomNumbers } from '../../../../../service/random-numbers';
import type { ServerEvent } from '../../../shared/types';

// Hundreds of requests, one after the other.
vi.setConfig({ testTimeout: 60_000 });

let service: LocalService;
beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
});
afterAll(() => service.close());

/** One application: its own modules, its own bridge and its own stream of events, which comes back when it breaks. */
async function signIn(name: string) {
  // Makes the imports below load fresh modules. Without it both people would share one store and
  // one bridge.
  vi.resetModules();
  const { overrideBridge } = await import('../../services/desktop-bridge');
  const { readDrafts } = await import('../../services/drafts');
  const { useAppStore } = await import('../useAppStore');
  const { useA2AStore } = await import('.');
  const account = service.control.createAccount({ name });
  const authorization = `Bearer ${account.accessToken}`;
  overrideBridge({
    a2a: { getListCache: async () => null, setListCache: async () => undefined },
    drafts: { read: async () => [], keep: async () => undefined },
    api: {
      fetch: async ({ path, method, headers, body }) => {
        const reply = await fetch(service.url + path, { method, headers: { ...headers, authorization }, body });
        const { status, statusText } = reply;
        return { status, statusText, headers: Object.fromEntries(reply.headers), body: await reply.text() };
      },
    },
  });
  await readDrafts(account.userId);
  useAppStore.setState({ activeTab: 'a2a' });
  const store = useA2AStore.getState;
  const doubled = new Set<string>();
  // Looks at each state of the store, not just the last, so that a copy which stands there only
  // briefly is caught. This works because no two messages of the test have the same text.
  useA2AStore.subscribe(({ messages }) => {
    const contents = messages.map(({ content }) => content);
    for (const content of contents.filter((one, index) => contents.indexOf(one) !== index)) doubled.add(content);
  });

  const closing = new AbortController();
  // Connects first and catches up afterwards: what was written while the stream was down is
  // loaded, and what comes from then on is announced. The other order would leave a gap between
  // the two.
  const follow = async () => {
    while (!closing.signal.aborted) {
      try {
        const options = { headers: { authorization }, signal: closing.signal };
        const { body } = await fetch(`${service.url}/api/user/events`, options);
        void store().loadConversations(undefined, { silent: true });
        void store().catchUp();
        let text = '';
        for await (const chunk of body!.pipeThrough(new TextDecoderStream())) {
          // A chunk may end in the middle of an event. The piece after the last blank line is kept
          // and put before the next chunk.
          const frames = (text + chunk).split('\n\n');
          text = frames.pop()!;
          for (const frame of frames) announce(frame);
        }
      } catch {
        // Broken off: the next turn of the loop connects again.
      }
    }
  };
  const announce = (frame: string) => {
    // A frame of another shape leaves the type undefined and is passed over by the next line.
    const [, type, data = '{}'] = /^event: (.*)\n(?:id: .*\n)?data: (.*)$/.exec(frame) ?? [];
    if (type !== 'a2a_updated') return;
    const { conversation_id, thread_id, message_id } = JSON.parse(data);
    const payload = { conversationId: conversation_id, sessionId: thread_id, messageId: message_id };
    store().handleServerEvent({ type: 'a2a.conversation_updated', payload } satisfies ServerEvent);
  };
  const following = follow();
  // The loop has to end before the reset; an event handled afterwards could fill the emptied store
  // again.
  const close = async () => {
    closing.abort();
    await following;
    store().resetStore();
  };
  return {
    store,
    close,
    doubled,
    userId: account.userId,
    contents: () => store().messages.map(({ content }) => content),
  };
}

test.each([1, 2, 3, 4])('each message stands once and in one order on both sides (%i)', async (seed) => {
  const random = randomNumbers(seed);
  // One after the other, because both calls reset and import the same modules; side by side they
  // could get each other's.
  const [ada, sam] = [await signIn('Ada'), await signIn('Sam')];
  service.control.connect(ada.userId, sam.userId);
  const username = service.control
    .accounts()
    .find(({ userId }) => userId === sam.userId)!
    .email.split('@')[0];
  const id = (await ada.store().initiateConversation(`@${username}`, 'Hello')) ?? '';
  // Sam learns of the conversation through his own stream or list, so it has to arrive before he
  // can open it.
  await expect.poll(() => sam.store().conversations.length).toBe(1);
  sam.store().selectConversation(id);

  const written = ['Hello'];
  // Notes the text once, however many attempts follow. If an attempt whose answer was lost is
  // stored a second time, the comparison with the service's messages fails.
  const write = async (person: typeof ada, content: string) => {
    written.push(content);
    // As a person does: what was not sent stands in the composer and is sent again.
    while (!(await person.store().replyToConversation(id, content)));
  };
  for (let round = 0; round < 12; round++) {
    const path = `/api/a2a/conversations/${id}`;
    // A dropped answer leaves the sender not knowing whether the message was taken, while a 502 is
    // an answer that doesn't settle it either.
    const failures = [
      { path, dropAnswer: true, times: 1 + random(3) },
      { path, status: 502, times: 1 + random(3) },
      { method: 'POST', path, dropAnswer: true, times: 2 },
    ];
    service.control.fail(failures[random(failures.length)]!);
    // About two rounds in five also break the event streams, so that announcements are missed and
    // catchUp has to make up for them.
    if (random(5) < 2) service.control.cutStreams();
    await Promise.all([write(ada, `Ada ${round}`), write(sam, `Sam ${round}`)]);
  }
  service.control.clearFailures();

  const kept = service.control.messages(ada.userId, id).map(({ content }) => content);
  // Compared without order, since both write at the same time and the service decides who comes
  // first. The order it chose is then what both stores must show.
  expect([...kept].sort()).toEqual([...written].sort());
  await expect.poll(ada.contents).toEqual(kept);
  await expect.poll(sam.contents).toEqual(kept);
  // Falls to 0 only after Sam's store has told the service that he has read the messages.
  await expect.poll(() => sam.store().conversations[0]?.unread_count).toBe(0);
  expect([...ada.doubled, ...sam.doubled]).toEqual([]);
  await Promise.all([ada.close(), sam.close()]);
  expect([ada.store().conversations, ada.store().messages]).toEqual([[], []]);
});
