/** Reading an answer in the real window. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { LocalService } from '../service';
import { accessibilityFaults } from './accessibility';
import { openWindow, signIn } from './application';
import { type Person, startPerson } from './person';

let person: Person;
let service: LocalService;
let page: Page;
let close: () => Promise<void>;

beforeAll(async () => {
  // The person comes first, because the window is started with the environment that leads to them.
  person = await startPerson();
  ({ service, page, close } = await openWindow(person.environment));
});
// The window closes before the server that answers its questions does.
afterAll(async () => {
  await close();
  person.close();
});

test('a prompt never sinks while its answer grows, and links lead out of the window', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  // Not used in this test: the next one, in the same window and account, reads it upwards.
  control.seedThread(userId, { title: 'Long talk', messages: 300 });
  control.seedThread(userId, { title: 'Short talk', messages: 40 });
  await signIn(page, service, email);
  await page.locator('ul[aria-label="Sessions"] ::-p-text(Short talk)').click();
  await page.waitForSelector('[data-message-key] ::-p-text(Answer 40)');

  // Notes the top of the first prompt in each animation frame, from within the page, because
  // asking from outside would miss the frames in between. The list hangs on `globalThis` so that a
  // later `evaluate` can fetch it.
  await page.evaluate(() => {
    const places: number[] = [];
    const look = () => {
      const prompt = document.querySelector('[data-turn-container] [data-message-key]');
      if (prompt) places.push(Math.round(prompt.getBoundingClientRect().top));
      requestAnimationFrame(look);
    };
    look();
    Object.assign(globalThis, { places });
  });
  await page.type('textarea', 'How did it go? #think #markdown #command');
  await page.keyboard.press('Enter');
  const link = await page.waitForSelector('.markdown a[href^="https:"]', { timeout: 20_000 });
  // The button to stop is gone once the answer has ended, so the list then covers all of its
  // growth.
  await page.waitForSelector('::-p-aria([name="Stop session"])', { hidden: true });
  const places = await page.evaluate(() => (globalThis as unknown as { places: number[] }).places);
  // An empty list or a single place would pass the comparison below without showing anything.
  expect(places.length).toBeGreaterThan(2);
  // A larger top is lower on the screen, so the places may only fall or stay. 500, 320, 320 equals
  // its own descending order; 320, 340 does not, as sorting turns it round. `toSorted` leaves the
  // original untouched to compare with.
  expect(places).toEqual(places.toSorted((a, b) => b - a));

  const address = page.url();
  await link!.click();
  await expect
    .poll(() => person.asked.at(-1))
    .toMatchObject({ kind: 'open-address', url: 'https://example.com/small-batches' });
  // The link went to the person, and the window itself stayed where it was.
  expect(page.url()).toBe(address);
});

test('a long conversation is read upwards to its beginning without a jump', async () => {
  await page.locator('::-p-text(Long talk)').click();
  await page.waitForFunction(() => document.body.textContent.includes('Answer 300'));
  const transcript = await page.waitForSelector('section[aria-label="Transcript"]');

  // The whole walk runs inside the page, so that no frame passes unmeasured on the way to the test
  // and back.
  const jumps = await transcript!.evaluate(async (view) => {
    const rowsOf = () => [...view.querySelectorAll('[data-message-key]')];
    /** Where the rows in sight stand in the next picture; between two pictures they may be anywhere. */
    const nextPicture = () =>
      new Promise<Map<Element, number>>((resolve) => {
        // The first call reports each observed row once, whether in sight or not, so one call is
        // enough and the observer can go.
        const take: IntersectionObserverCallback = (entries, observer) => {
          observer.disconnect();
          const seen = entries.filter(({ isIntersecting }) => isIntersecting);
          resolve(new Map(seen.map(({ target, boundingClientRect }) => [target, boundingClientRect.top])));
        };
        // Observing starts within a frame, so the places reported are those that this frame draws.
        requestAnimationFrame(() => {
          const observer = new IntersectionObserver(take, { root: view });
          for (const row of rowsOf()) observer.observe(row);
        });
      });

    const found: string[] = [];
    let before = await nextPicture();
    // Older rows are added on the way up, so reaching the top is not enough: the first row must be
    // the first prompt too. 'Prompt 11' does not end with 'Prompt 1', so the end cannot be
    // mistaken.
    while (!rowsOf()[0]!.textContent!.endsWith('Prompt 1') || view.scrollTop > 0) {
      // Close to the top less than a full step is left: at 120 the rows can move by 120 only.
      const step = Math.min(200, view.scrollTop);
      // A dispatched wheel event scrolls nothing by itself. It tells the page that a reader is
      // scrolling, and `scrollBy` does the moving.
      view.dispatchEvent(new WheelEvent('wheel', { deltaY: -200, bubbles: true }));
      view.scrollBy({ top: -200, behavior: 'instant' });
      // In the first picture the rows stand lower by the step; in the next two they must not move,
      // even if older rows have been put in above them.
      for (const expected of [step, 0, 0]) {
        const now = await nextPicture();
        // Only rows in both pictures can be compared. One that goes from 100 to 300 has moved by
        // 200, as a full step expects.
        const moves = [...now].flatMap(([row, top]) => (before.has(row) ? top - before.get(row)! : []));
        // No row in common counts as a jump too, since the reader would have lost their place. Up
        // to 2 pixels of difference are allowed for rounding.
        if (!moves.length || moves.some((move) => Math.abs(move - expected) > 2)) found.push(`${expected}: ${moves}`);
        before = now;
      }
    }
    return found;
  });
  expect(jumps).toEqual([]);
});

/**
 * The text starts right behind the backtick, so its heading shares a line with the `#repeat` put
 * before it; backticks of its own are escaped.
 */
const EVERY_KIND = `# One
**strong** *calm* ~~gone~~ \`code\` <kbd>K</kbd> [file](notes.md) \`/srv/notes.md\` ![a boat](https://127.0.0.1/boat.png)
## Two
### Three
- [x] done
- [ ] to do

> said

1. first
   - inner

<details><summary>More</summary>inside</details>

|a|b|
|-|-:|
|1|2|

\`\`\`ts
// greets
const hello = (name: string) => 42 + /x/.exec('a')!.length;
\`\`\`

\`\`\`diff
- old
+ new
\`\`\``;

test('everyone can read all that a conversation holds', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const id = control.seedThread(userId, { title: 'All kinds' });
  const prompts = [
    `#repeat ${EVERY_KIND}`,
    '#think #tools #nested #visitor #offer #delivery',
    '#error-always',
    '#error-always:429',
  ];
  // Each run has to settle before the next prompt, and all of them before signing in, so the
  // window loads a finished conversation.
  for (const prompt of prompts) {
    control.prompt(userId, id, prompt);
    await control.settled(id);
  }
  await signIn(page, service, email);
  // So tall a window brings much more of the conversation into view at once for the check.
  await page.setViewport({ width: 1200, height: 3200 });
  await page.locator('::-p-text(Show details)').click();
  await page.mouse.move(0, 0);
  expect(await accessibilityFaults(page)).toEqual([]);
});

test('a message that cannot be drawn takes no other one with it', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const id = control.seedThread(userId, { title: 'Odd files', messages: 2 });
  await signIn(page, service, email);
  await page.waitForSelector('h1 ::-p-text(Odd files)');
  await page.type('textarea', 'Look at this #wait');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[data-message-key] ::-p-text(Look at this)');
  // The event below is pushed to a stream, which therefore has to be open first.
  await control.streamOpened(id);
  // The one resource is an empty object, with none of the fields that drawing it could need.
  control.pushThreadEvent(id, 'user_message', { id: 'odd', content: 'A file', sender_name: 'Kim', resources: [{}] });
  await page.waitForSelector('[data-message-key] ::-p-text(This message could not be shown)');
  control.release(id);
  await control.settled(id);
  // The message sent before the odd one must still stand after the run has ended.
  expect(await page.$('[data-message-key] ::-p-text(Look at this)')).not.toBeNull();
});

test('a long prompt shows its beginning, and whoever folds it up again is still there', async () => {
  const { control } = service;
  const { email, userId } = control.createAccount();
  const id = control.seedThread(userId, { title: 'A long letter' });
  const letter = Array.from({ length: 100 }, (_, line) => `Line ${line}`).join('\n');
  for (const prompt of [letter, 'In short? #markdown #markdown']) {
    control.prompt(userId, id, prompt);
    await control.settled(id);
  }
  await signIn(page, service, email);
  await page.waitForSelector('[data-message-key] ::-p-text(In short?)');
  // Clicks from within the page, after a wheel event upwards and with the button brought to the
  // middle, so that the place of the view before the click is known.
  const press = async (label: string) => {
    const button = await page.waitForSelector(`[data-message-key] button[aria-expanded] ::-p-text(${label})`);
    await button!.evaluate((found) => {
      found.dispatchEvent(new WheelEvent('wheel', { deltaY: -1, bubbles: true }));
      found.scrollIntoView({ block: 'center' });
      (found as HTMLElement).click();
    });
  };
  await press('Show all');
  await press('Show less');
  // A height under 200 means the prompt is folded again. The text must also lie wholly inside its
  // section, with one pixel of tolerance at the top.
  const isInView = (text: Element) => {
    const view = text.closest('section')!.getBoundingClientRect();
    const { top, bottom, height } = text.getBoundingClientRect();
    return height < 200 && top >= view.top - 1 && bottom <= view.bottom;
  };
  await expect.poll(() => page.$eval('[data-message-key] article ::-p-text(Line 0)', isInView)).toBe(true);
});
