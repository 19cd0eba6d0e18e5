/*
 * Checks that the back end's heap hardly grows while twenty sessions go on taking turns. The
 * application runs with Node's inspector open; heap finds the address in its output, has the
 * garbage collected and reads the used size. Prompts go in through the page's bridge, while the
 * service is asked when a turn is over. The heap is read once after a few turns and once after
 * many more, and the second may be at most 1.3 times the first.
 */
import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'undici';
import { afterAll, beforeAll, test } from 'vitest';
import type { ClientEvent } from '../desktop/src/shared/types';
import { type LocalService, startService } from '../service';
import { type Application, createDesk, type PageScope, signIn, startApplication } from '../test/application';
import { report } from './measure';

const SESSIONS = 20;
const TURNS_BEFORE = 5;
/** One a session and minute, for an hour. */
const TURNS = 60;

const desk = createDesk();
let service: LocalService;
let application: Application;

beforeAll(async () => {
  service = await startService({ quiet: true, pace: 0 });
  // Port 0 lets the system pick a free one, so the address is known only from what Node prints.
  const environment = { NODE_OPTIONS: '--inspect=127.0.0.1:0' };
  application = startApplication(desk, { backendUrl: service.url, environment });
});

afterAll(async () => {
  await desk.remove();
  await service.close();
});

/** The back end's heap without what can be collected, in MB. */
async function heap(): Promise<number> {
  const address = /Debugger listening on (ws:\S+)/.exec(application.output())?.[1] ?? '';
  const inspector = new WebSocket(address);
  await once(inspector as unknown as EventTarget, 'open');
  const ask = async (id: number, method: string) => {
    inspector.send(JSON.stringify({ id, method }));
    // The inspector may also send events, which carry no id of ours. They are skipped until the
    // answer to this request arrives.
    for (;;) {
      const [message] = (await once(inspector as unknown as EventTarget, 'message')) as [{ data: string }];
      const answer = JSON.parse(message.data) as { id?: number; result: { usedSize: number } };
      if (answer.id === id) return answer.result;
    }
  };
  // Awaited before the size is asked for, so that the reading comes after the collection.
  await ask(1, 'HeapProfiler.collectGarbage');
  const { usedSize } = await ask(2, 'Runtime.getHeapUsage');
  inspector.close();
  return usedSize / 2 ** 20;
}

test('memory of the back end after an hour of turns', async () => {
  const page = await application.page();
  await signIn(page, service, 'memory@example.com');
  const userId = service.control.accounts()[0]?.userId ?? '';
  const send = (events: ClientEvent[]) =>
    page.evaluate((all) => {
      for (const event of all) (globalThis as PageScope).desktopBridge.sendClientEvent(event);
    }, events);

  const prompt = '#think #stream:30 #command #read #edit';
  // The fresh id marks this one turn, so that work can tell its event from those of earlier turns
  // in the same session.
  const turn = () => ({ prompt, queueItemId: crypto.randomUUID() });
  const threads = () => service.control.threads(userId).filter(({ isDefault }) => !isDefault);
  const work = async (turns: number) => {
    // Read once per call, so all sessions must exist before work is called.
    const ids = threads().map(({ threadId }) => threadId);
    for (let round = 0; round < turns; round += 1) {
      const asked = ids.map((sessionId) => ({ sessionId, ...turn() }));
      await send(asked.map((payload) => ({ type: 'session.continue', payload })));
      await Promise.all(
        asked.map(async ({ sessionId, queueItemId }) => {
          // The turn's own event comes first: until it is there, the session may still be in the
          // state that the previous turn left, and settled could speak of that.
          await service.control.waitForEvent(sessionId, ({ data }) => data.queue_item_id === queueItemId);
          await service.control.settled(sessionId);
        }),
      );
    }
  };
  await send(
    Array.from({ length: SESSIONS }, () => ({ type: 'session.start', payload: { agentSlug: 'main', ...turn() } })),
  );
  // Each session.start brings a turn of its own. The loop ends when 20 threads besides the default
  // one exist and none of these 20 is executing.
  while (threads().filter(({ isExecuting }) => !isExecuting).length < SESSIONS) await pause(10);
  await work(TURNS_BEFORE);
  const before = await heap();
  // By the first reading each session has had 1 + 5 turns; these 60 more make 1,200 turns between
  // the two readings.
  await work(TURNS);
  report('memory of the back end after an hour of turns', await heap(), before, 1.3, 'MB');
});
