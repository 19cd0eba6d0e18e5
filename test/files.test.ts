/** Files that an agent has worked on, opened beside the conversation. */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CFB, utils, write } from '@e965/xlsx';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalService, startService } from '../service';
import type { AccountTokens } from '../service/control';
import { accessibilityFaults } from './accessibility';
import { type Application, createDesk, type Desk, press, signIn, startApplication, startSession } from './application';
import { connectOtherComputer } from './other-computer';
import { type Person, startPerson } from './person';

let service: LocalService;
let desk: Desk;
let application: Application;
let person: Person;
let page: Page;
let account: AccountTokens;
/** Where the agent works. */
let folder: string;
let studio: { disconnect: () => Promise<void> };

/**
 * Without a body, `JSON.stringify` gives `undefined` and `fetch` sends none, so the same helper
 * serves requests of either kind.
 */
const request = (method: string, path: string, body?: object) =>
  fetch(`${service.url}${path}`, {
    method,
    headers: { Authorization: `Bearer ${account.accessToken}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });

// The folder is filled before the other computer connects with it, and a message has tied a thread
// to it before the window opens. `files` is declared further down, which works because this hook
// runs after the whole module has been evaluated.
beforeAll(async () => {
  desk = createDesk();
  service = await startService({ quiet: true, pace: 0 });
  account = service.control.createAccount();
  folder = join(desk.folder, 'party');
  mkdirSync(join(folder, 'notes'), { recursive: true });
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  studio = await connectOtherComputer(service, account, 'studio/party', folder);
  await request('POST', '/api/chat/message', {
    thread_id: 'earlier',
    agent_slug: 'main',
    content: 'Hello',
    workspace_id: `${account.userId}/studio/party`,
    workspace_path: folder,
    machine_name: 'studio',
  });
  person = await startPerson();
  application = startApplication(desk, { backendUrl: service.url, environment: person.environment });
  page = await application.page();
  await signIn(page, service, account.email);
  await press(page, 'New Project');
  await page.waitForSelector('button[aria-label^="Choose folder: …"]');
});
// If the setup stopped halfway, the later variables are still undefined, and the question marks
// let the rest be cleaned up all the same. The application goes first and the service, which the
// others talk to, last.
afterAll(async () => {
  await application?.quit();
  person?.close();
  await studio?.disconnect();
  await desk?.remove();
  await service?.close();
});

/**
 * The viewer takes the first row as its heading and numbers the others, so the default gives
 * "#Party", then "2" for the empty row, then "3Lamps12.5TRUE". The second sheet is empty, to show
 * that its tab is listed nevertheless.
 */
function workbook(row: (string | number | boolean)[] = ['Lamps', 12.5, true]): Buffer {
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Party'], [], row]), 'Costs');
  utils.book_append_sheet(book, utils.aoa_to_sheet([]), 'Later');
  return write(book, { type: 'buffer', bookType: 'xlsx' });
}

const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';

/**
 * A Word document is a zip archive of XML parts. This one is put together by hand with the few
 * parts that are needed, because its links must have targets that an ordinary editor would hardly
 * write.
 */
function letter(): Buffer {
  const archive = CFB.utils.cfb_new();
  const add = (path: string, xml: string) => CFB.utils.cfb_add(archive, path, Buffer.from(xml));
  const relations = (list: string) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list}</Relationships>`;
  add('/[Content_Types].xml', '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"/>');
  add(
    '/_rels/.rels',
    relations(`<Relationship Id="d" Type="${RELATIONS}/officeDocument" Target="word/document.xml"/>`),
  );
  // The ids come from the position in the list: "r0" is the script address and "r1" the web
  // address. The document below puts "Dear neighbours" on the first and "The way" on the second.
  add(
    '/word/_rels/document.xml.rels',
    relations(
      ['javascript:top.reached=1', 'https://example.com/']
        .map(
          (to, id) => `<Relationship Id="r${id}" Type="${RELATIONS}/hyperlink" Target="${to}" TargetMode="External"/>`,
        )
        .join(''),
    ),
  );
  add(
    '/word/document.xml',
    `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${RELATIONS}"><w:body>
      <w:p><w:hyperlink r:id="r0"><w:r><w:t>Dear neighbours</w:t></w:r></w:hyperlink></w:p>
      <w:p><w:hyperlink r:id="r1"><w:r><w:t>The way</w:t></w:r></w:hyperlink></w:p></w:body></w:document>`,
  );
  // Without the file type the library would write its older compound format, which is no .docx.
  return CFB.write(archive, { type: 'buffer', fileType: 'zip' }) as Buffer;
}

/**
 * The page list names object 9, which is defined nowhere, to have a page that cannot be shown.
 * There is no cross-reference table either, so a reader has to search for the objects. The text is
 * later turned into bytes as Latin-1, which keeps the two odd characters in the second line at one
 * byte apiece.
 */
const PDF = `%PDF-1.4
%\xe2\xe3
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R 9 0 R 3 0 R]/Count 3>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R>> endobj
4 0 obj <</Length 24>> stream
0 0.5 0 rg 0 0 200 50 re f
endstream endobj
trailer <</Root 1 0 R>>`;

/** Ten shapes, ten times that, and so on: nobody can draw it. */
const endless = Array.from({ length: 12 }, (_, level) => {
  // Level 0 makes "s1" out of ten times "s0", level 1 makes "s2" out of ten times "s1", and so on.
  // The last group, "s12", thus stands for 10 to the power of 12 paths in a file of a few
  // kilobytes.
  return `<g id="s${level + 1}">${`<use href="#s${level}"/>`.repeat(10)}</g>`;
});

/**
 * The keys serve three purposes: names on the disk, the list of what the agent is told to read,
 * and the links that the tests click. The broken ones are a few bytes under a familiar ending, so
 * that opening them fails in the viewer and not on the way to it.
 */
const files = {
  'empty.txt': '',
  'trip.md': 'The sign: ![Sign](./sign.svg)',
  'long.log': Array.from({ length: 100_000 }, (_, index) => `${index + 1} ${'a line of the log '.repeat(3)}`).join(
    '\n',
  ),
  'sign.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"><rect width="90" height="60"/></svg>',
  'endless.svg': `<svg xmlns="http://www.w3.org/2000/svg"><path id="s0" d="M0 0h9v9"/>${endless.join('')}</svg>`,
  'broken.png': Buffer.from([137, 80, 78, 71, 0]),
  'offer.pdf': Buffer.from(PDF, 'latin1'),
  'broken.pdf': Buffer.from([37, 80, 68, 70, 0]),
  'letter.docx': letter(),
  'broken.docx': Buffer.from([80, 75, 0]),
  'costs.xlsx': workbook(),
  'photo.raw': Buffer.from([0, 255, 254]),
  'broken.xlsx': Buffer.from([80, 75, 0]),
};

const PANEL = '#right-panel [role="tabpanel"]';
/**
 * All the text of the panel in one string, buttons included and without spaces between the parts.
 * The expectations below are written to match that.
 */
const panel = () => page.$eval(PANEL, ({ textContent }) => textContent);
/** The link in the card of the call that read the file. */
const open = (path: string) => page.locator(`[data-message-key] button::-p-text(${path})`).click();

/** Among the files that are open already. */
const select = (name: string) => page.locator(`${PANEL} ul[aria-label="Open files"] button::-p-text(${name})`).click();
/**
 * The label of the button goes on with the present answer, as in "Choose folder: …", so it is
 * matched by its beginning.
 */
const choose = async (question: string, answer: string) => {
  await page.locator(`button[aria-label^="${question}"]`).click();
  await page.locator(`[role="menuitemcheckbox"]::-p-text(${answer})`).click();
};

test('what an agent has read opens beside the conversation, whatever its kind', async () => {
  await choose('Choose computer', 'studio');
  await choose('Choose folder', 'party');
  await page.locator('textarea').click();
  // One message with a "#read:" for every file, which gives the conversation one card per file.
  // `open` finds its links there.
  await startSession(
    page,
    Object.keys(files)
      .map((name) => `#read:${name}`)
      .join(' '),
  );

  // The names are typed as keys of `files`, so a misspelt one does not compile. "offer.pdf" has to
  // stay last, because the steps after the loop go on paging in it.
  const opened: [name: keyof typeof files, shows: string][] = [
    ['broken.png', 'Failed to load image'],
    ['broken.pdf', 'Failed to load PDFInvalid PDF structure.'],
    ['broken.docx', 'Failed to load document'],
    ['broken.xlsx', 'Failed to load spreadsheet'],
    ['photo.raw', 'Unable to display this file type'],
    ['costs.xlsx', 'CostsLater#Party23Lamps12.5TRUE'],
    ['empty.txt', 'EditCopyDownloadOpen'],
    ['long.log', '2 a line of the log'],
    ['offer.pdf', 'Prev1 / 2Next'],
  ];
  for (const [name, shows] of opened) {
    await open(name);
    await expect.poll(panel, { message: name }).toContain(shows);
  }
  await page.waitForSelector(`${PANEL} canvas`);
  await press(page, 'Next');
  // The second one is missing, and must not look like the first.
  await expect.poll(panel).toContain('Prev2 / 2NextThis page could not be shown');

  // Nothing more is asked of the endless drawing than a frame. What matters is that the panel
  // still answers when the next file is opened.
  await open('endless.svg');
  await page.waitForSelector(`${PANEL} iframe`);
  await open('sign.svg');
  // The drawing itself is 90 wide, so a frame of that width has taken its size from the file. The
  // selector is handed over as an argument because the function runs in the page, where the
  // constants of this module don't exist.
  const showsSign = () =>
    page.waitForFunction((at) => document.querySelector(`${at} iframe`)?.clientWidth === 90, {}, PANEL);
  await showsSign();
  await press(page, 'Zoom in');
  await expect.poll(panel).toContain('125%');
  await open('trip.md');
  await press(page, 'Preview');
  // The text names the picture by a relative path, so it has to be looked up beside "trip.md" on
  // the other computer.
  await showsSign();

  // A stranger's document acts in its own frame only.
  await open('letter.docx');
  const frame = await page.waitForFrame((one) => one.url().startsWith('https://preview'));
  // Both links are clicked, but just the web address may reach the person. The script address
  // would have set `reached` on the outermost window, which is checked below.
  for (const link of ['Dear neighbours', 'The way']) await (await frame.waitForSelector(`::-p-text(${link})`))!.click();
  await expect.poll(() => person.asked).toEqual([{ kind: 'open-address', url: 'https://example.com/' }]);
  expect(await page.evaluate(() => 'reached' in globalThis)).toBe(false);
  expect(await accessibilityFaults(page, '#right-panel')).toEqual([]);
});

test('a broken file is shown once it has been mended', async () => {
  const png = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  const mended = { 'broken.png': Buffer.from(png, 'base64'), 'broken.docx': letter() };
  // The frame of a document may be there while it is still hidden, so its mere presence would
  // prove nothing.
  const shown = { 'broken.png': `${PANEL} img`, 'broken.docx': `${PANEL} iframe:not([style*="hidden"])` };
  for (const name of ['broken.png', 'broken.docx'] as const) {
    await open(name);
    await expect.poll(panel).toContain('Failed to load');
    writeFileSync(join(folder, name), mended[name]);
    // The same link once more: the failure from before must not be remembered, and the file has to
    // be read again from the disk.
    await open(name);
    await page.waitForSelector(shown[name]);
  }
});

test('a long file scrolls to its end as quickly as a short one', async () => {
  await open('long.log');
  const text = (await page.waitForSelector(`${PANEL} section[aria-label="long.log"]`))!;
  // One jump over all 100,000 lines. The last is numbered 100000, its index of 99,999 plus one,
  // and has to appear without the lines between having been scrolled through.
  await text.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await page.waitForSelector(`${PANEL} ::-p-text(100000 a line)`);
});

test('an edit outlives what the agent writes meanwhile, and a save that fails', async () => {
  const edited = () => page.$eval(`${PANEL} textarea`, ({ value }) => value);
  const path = join(folder, 'notes/plan.md');
  const stored = () => readFileSync(path, 'utf8');
  const prompt = async (text: string) => {
    // The editor in the panel is a text area too, so this one is looked for inside the
    // conversation.
    await page.locator('section[aria-label="Conversation"] textarea').fill(text);
    await page.keyboard.press('Enter');
  };
  writeFileSync(path, '# Plan\n\nStill to be written.\n');
  await prompt('#read');
  await open('notes/plan.md');
  await press(page, 'Preview');
  await expect.poll(panel).toContain('PlanStill to be written.');
  // As if it lay on another computer.
  renameSync(path, `${path}.away`);
  await press(page, 'Open');
  await expect.poll(panel).toMatch(/^Could not open .*There is no such file on this computer\./);
  await page.locator('#right-panel [role="tab"]::-p-text(Opened files)').click();
  // The file is back in its place before the edit begins, because both the agent and the save
  // below write to this path.
  renameSync(`${path}.away`, path);
  await press(page, 'Edit');
  // Typing goes to whatever has the focus, so the editor must have it first. The caret stands at
  // the beginning, which is why "Mine: " ends up before "# Plan".
  await page.waitForFunction((at) => document.activeElement === document.querySelector(`${at} textarea`), {}, PANEL);
  await page.keyboard.type('Mine: ');

  // The agent now writes to the same file. The disk holds its text while the editor keeps the
  // unsaved one and gives a warning.
  await prompt('#write');
  await expect.poll(panel).toContain('The file has changed since you began.');
  expect(stored()).toContain('Call the printer on Friday');
  await select('empty.txt');
  // The editor must really have gone before the way back, or the next check would read a text area
  // that was never closed.
  await page.waitForSelector(`${PANEL} textarea`, { hidden: true });
  await select('plan.md');
  expect(await edited()).toBe('Mine: # Plan\n\nStill to be written.\n');

  // The first save fails and must leave the editor open with its text. The second one succeeds and
  // replaces what the agent wrote, as the person was warned and saved nonetheless.
  service.control.fail({ method: 'PUT', path: '/api/viewer/file', status: 507, body: { detail: 'The disk is full' } });
  await press(page, 'Save');
  await expect.poll(panel).toContain('Save failed: The disk is full');
  await press(page, 'Save');
  await page.waitForSelector(`${PANEL} textarea`, { hidden: true });
  expect(stored()).toBe('Mine: # Plan\n\nStill to be written.\n');

  // An empty file is a file too.
  await select('empty.txt');
  await press(page, 'Edit');
  await page.waitForFunction((at) => document.activeElement === document.querySelector(`${at} textarea`), {}, PANEL);
  await page.keyboard.type('First words');
  await page.keyboard.down('Control');
  await page.keyboard.press('s');
  await page.keyboard.up('Control');
  // The "1" is the line number that the viewer puts before the text once the editor has closed.
  await expect.poll(panel).toContain('1First words');
});

test("the project's own files can be looked through, also after a listing has failed", async () => {
  const path = /^\/api\/workspace\/.*\/files/;
  const body = { detail: 'The computer sleeps' };
  // The returned function ends the failure. Until it is called every listing is refused, so the
  // message cannot vanish through a retry of the window's own.
  const wake = service.control.fail({ path, status: 409, body, times: Number.POSITIVE_INFINITY });
  await page.locator('#right-panel [role="tab"]').click();
  await expect.poll(panel).toMatch(/party.*The computer sleepsRetryClick a file to view$/);
  wake();
  await press(page, 'Retry');
  await page.locator(`${PANEL} button::-p-text(notes)`).click();
  await page.waitForSelector(`${PANEL} button::-p-text(plan.md)`);
  // The click has left the focus on "notes", and "plan.md" is the row below it once the folder is
  // unfolded.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect.poll(panel).toContain('Still to be written.');
  writeFileSync(join(folder, 'notes/plan.md'), 'All is done');
  // The focus is still on the row, so Enter opens the same file again and must fetch what was
  // written in the meantime.
  await page.keyboard.press('Enter');
  await expect.poll(panel).toContain('All is done');
  await page.locator(`${PANEL} button::-p-text(costs.xlsx)`).click();
  await expect.poll(panel).toContain('Lamps12.5TRUE');
  writeFileSync(join(folder, 'costs.xlsx'), workbook(['Lanterns', 20]));
  await page.keyboard.press('Enter');
  await expect.poll(panel).toContain('Lanterns20');
  // The tree is not touched here: the new file has to turn up in the unfolded folder by itself
  // after the agent has written it.
  await page.locator('section[aria-label="Conversation"] textarea').fill('#write:notes/next.md');
  await page.keyboard.press('Enter');
  await page.waitForSelector(`${PANEL} button::-p-text(next.md)`);
  expect(await accessibilityFaults(page, '#right-panel')).toEqual([]);
});
