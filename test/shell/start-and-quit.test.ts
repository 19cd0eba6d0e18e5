/*
 * Starts the whole application as a process of its own, against a local service, and checks how it
 * begins, ends and recovers. Each test takes a fresh desk, whose folders hold the files that
 * outlive a start, so starting twice on one desk shows what was kept. Results are read from exit
 * codes, from those files, from the page's bridge and from the diagnostics the service received.
 * The service is shared, so its diagnostics add up over the tests, while desks are collected and
 * removed at the end.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../../service';
import { createDesk, type Desk, type PageScope, startApplication } from '../application';
import { startPerson } from '../person';

let service: LocalService;
const desks: Desk[] = [];

beforeAll(async () => {
  service = await startService({ quiet: true });
});
afterAll(async () => {
  await service.close();
  await Promise.all(desks.map((desk) => desk.remove()));
});

function newDesk(): Desk {
  const desk = createDesk();
  desks.push(desk);
  return desk;
}

/**
 * The options are spread last, so a test can override even the address of the service.
 */
const start = (desk: Desk, options: { args?: string[]; environment?: NodeJS.ProcessEnv } = {}) =>
  startApplication(desk, { backendUrl: service.url, ...options });

const readJson = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'));

/** Processes that were started for this desk, wherever they hang now. */
const processesOf = ({ folder }: Desk): string[] =>
  readdirSync('/proc')
    .filter((id) => /^\d+$/.test(id))
    .map((id) => {
      // A process can end between the listing and the reading, or belong to another user. Either
      // makes the reading throw, and the empty line it then gives is dropped by the filter below.
      try {
        return ['cmdline', 'environ'].map((part) => readFileSync(`/proc/${id}/${part}`, 'utf8')).join(' ');
      } catch {
        return '';
      }
    })
    .filter((line) => line.includes(folder));

test('opens its page, takes a second start in, and quits with nothing left running', async () => {
  const desk = newDesk();
  const application = start(desk);
  const page = await application.page();
  // A page that finds the session below already there would take the link itself.
  await page.waitForSelector('::-p-text(Welcome to Kavu)');
  const { accessToken, refreshToken } = service.control.createAccount();
  const answers = await page.evaluate(
    async (...tokens) => {
      // This function runs inside the page and cannot see the variables of the test, which is why
      // the tokens are passed as arguments.
      const bridge = (globalThis as PageScope).desktopBridge;
      await bridge.auth.setSession(...tokens);
      bridge.sendClientEvent({ type: 'ui.ready' });
      return [await bridge.getBackendUrl(), await bridge.getClientId(), await bridge.getMachineId()];
    },
    accessToken,
    refreshToken,
  );
  expect(answers).toEqual([
    service.url,
    readJson(desk.userData, 'client-id.json').id,
    readJson(desk.home, '.kavu/machine.json').machine_id,
  ]);

  const publicationId = '0b8f7a52-6c1d-4e9b-9d7e-2f1a3c5b7d90';
  // The second process is given the link, hands it to the running one and ends with 0. It never
  // gets a page of its own.
  expect(await start(desk, { args: [`kavu://marketplace/${publicationId}`] }).ended).toBe(0);
  const opened = () => page.evaluate(() => (globalThis as PageScope).desktopBridge.sessionLink.getPending());
  await expect.poll(opened, { timeout: 10_000 }).toMatchObject({ publicationId, threadId: null });

  expect(await application.quit()).toBe(0);
  expect(existsSync(join(desk.userData, 'diagnostic-session.json'))).toBe(false);
  // The search for processes reads /proc, which Linux has and other platforms here do not. Ending
  // takes a moment, hence the poll.
  if (process.platform === 'linux') await expect.poll(() => processesOf(desk)).toEqual([]);
});

test('a setting that stops the start is told at once, and reported by the next one', async () => {
  const desk = newDesk();
  const failed = start(desk, { environment: { KAVU_DEBUG_PORT: 'abc' } });
  expect(await failed.ended).toBe(1);
  expect(failed.output()).toMatch(/Kavu startup failed[\s\S]*got "abc"/);

  // The failed start could only write its error down; the count must come to exactly one once a
  // later start has reached the service.
  const reported = () => service.control.diagnostics().filter(({ event }) => event === 'main_process_error');
  const application = start(desk);
  await application.page();
  await expect.poll(reported, { timeout: 10_000 }).toHaveLength(1);
  await application.quit();
});

test('a crashed page is reported once and comes back', async () => {
  const desk = newDesk();
  const application = start(desk);
  const page = await application.page();
  const devtools = await page.createCDPSession();
  // The page may be gone before it can answer, so the command is not awaited, and its failure is
  // caught lest it count as an unhandled rejection.
  devtools.send('Page.crash').catch(() => undefined);

  const reported = () => service.control.diagnostics().filter(({ event }) => event === 'renderer_exited');
  await expect.poll(reported, { timeout: 10_000 }).toMatchObject([{ reason: 'crashed' }]);
  await application.page();
  await application.quit();
  // Counted again after quitting, so that a second report arriving late would be noticed.
  expect(reported()).toHaveLength(1);
});

test.each([
  {
    fault: 'a machine identity that cannot be used',
    // The content written here is not JSON, so the file exists but yields no identity.
    file: (desk: Desk) => join(desk.home, '.kavu', 'machine.json'),
    code: 0,
    message: 'Your device identity could not be verified.',
    detail: /^Your saved sign-in details .*\n\nError code: KAVU_MACHINE_IDENTITY_INVALID$/,
  },
  {
    fault: 'a data folder that cannot be used',
    // A plain file lies where the folder should be, so making the folder fails with EEXIST.
    file: (desk: Desk) => desk.userData,
    code: 1,
    message: 'Something went wrong while Kavu was starting.',
    detail: /EEXIST/,
  },
])('$fault is told, and nothing starts', async ({ file, code, message, detail }) => {
  const desk = newDesk();
  const path = file(desk);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, 'damaged');

  const person = await startPerson();
  const application = start(desk, { environment: person.environment });
  expect(await application.ended).toBe(code);
  person.close();

  const title = 'Kavu could not start';
  const button = 'Quit Kavu';
  // Comparing the whole list shows that one dialog was asked for and no other followed it.
  expect(person.asked).toEqual([{ kind: 'error', title, message, detail: expect.stringMatching(detail), button }]);
  // The damaged file is left as it was found, neither repaired nor overwritten.
  expect(readFileSync(path, 'utf8')).toBe('damaged');
});

// The limit covers twelve starts: one to begin with, six killed while starting, four killed while
// quitting and a last one.
test('killed at any moment of start or quit it starts again, and loses no file', { timeout: 180_000 }, async () => {
  const desk = newDesk();
  const first = start(desk);
  await first.page();
  await first.quit();
  const clientId = readJson(desk.userData, 'client-id.json').id;

  // The waits are in milliseconds from the start and do not depend on the page, so each kill meets
  // the application at another stage.
  for (const wait of [80, 160, 240, 320, 480, 640]) {
    const application = start(desk);
    await delay(wait);
    await application.kill();
  }
  for (const wait of [0, 15, 40, 100]) {
    const application = start(desk);
    await application.page();
    // SIGTERM begins an orderly quit, and the kill cuts it off after the wait. With 0 it has
    // hardly begun.
    application.process.kill('SIGTERM');
    await delay(wait);
    await application.kill();
  }

  for (const folder of [desk.userData, join(desk.home, '.kavu')]) {
    // A file that was only half written is not valid JSON, and reading it throws, which fails the
    // test.
    for (const name of readdirSync(folder)) if (name.endsWith('.json')) readJson(folder, name);
  }
  const last = start(desk);
  const page = await last.page();
  // The same id as before all the kills shows that the file was kept, and not lost and made anew.
  expect(await page.evaluate(() => (globalThis as PageScope).desktopBridge.getClientId())).toBe(clientId);
  expect(await last.quit()).toBe(0);
  expect(service.control.diagnostics().map(({ event }) => event)).toContain('previous_session_unclosed');
});
