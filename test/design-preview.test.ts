/** The parts that all forms and lists are made of, in the preview that shows them together. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, launch, type Page } from 'puppeteer-core';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../desktop/src/platform/find-browser';
import { accessibilityFaults } from './accessibility';

/**
 * A cache folder of its own keeps this server apart from any other that runs in the project. It is
 * deleted last, once the server that writes to it is closed.
 */
const cacheDir = mkdtempSync(join(tmpdir(), 'kavu-preview-'));
let server: ViteDevServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  server = await createServer({ configFile: 'vite.config.ts', cacheDir, logLevel: 'error', server: { port: 0 } });
  await server.listen();
  browser = await launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
  page = await browser.newPage();
  await page.setViewport({ width: 1300, height: 900 });
  // Everything is translated first.
  await page.goto(`${server.resolvedUrls?.local[0]}?primitives=1`, { timeout: 0 });
  await page.waitForSelector('[role="tablist"]');
});

afterAll(async () => {
  await browser?.close();
  await server?.close();
  rmSync(cacheDir, { recursive: true, force: true });
});

/** The first of that name: each part is there in light and in dark. */
const part = (role: string, name: string) => page.waitForSelector(`::-p-aria([role="${role}"][name="${name}"])`);
const press = async (...keys: Parameters<Page['keyboard']['press']>[0][]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const text = async (role: string, name: string) => (await part(role, name))!.evaluate((element) => element.textContent);

test('a form is filled in from the keyboard', async () => {
  expect(await accessibilityFaults(page)).toEqual([]);

  await (await part('combobox', 'Model'))!.focus();
  await press('ArrowDown');
  await part('combobox', 'Search models...');
  await page.keyboard.type('open');
  expect(await accessibilityFaults(page, '[role="dialog"]')).toEqual([]);
  await press('ArrowDown', 'Enter');
  // Once a model is chosen, the focus must be back on the control that opened the list, which now
  // shows the choice.
  await page.waitForFunction(() => document.activeElement?.textContent === 'Open Large');

  await (await part('textbox', 'Skills'))!.focus();
  await page.keyboard.type('writing, maps');
  // The comma ends the first entry and Enter the second. Two Backspaces then take away "maps" and
  // leave "writing", so they can't remove one entry each.
  await press('Enter', 'Backspace', 'Backspace');
  await part('button', 'Remove writing');
  expect(await page.$('::-p-aria([role="button"][name="Remove maps"])')).toBeNull();

  const budget = (await part('spinbutton', 'Daily budget'))!;
  // Three clicks select what is there, so 90 replaces it instead of being added to it. The field
  // ends at 20, not at the 90 typed. Turning the wheel over it must take the focus away and leave
  // the number alone.
  await budget.click({ count: 3 });
  await page.keyboard.type('90');
  await press('Tab');
  await budget.click();
  await page.mouse.wheel({ deltaY: 40 });
  await page.waitForFunction(() => document.activeElement === document.body);
  expect(await budget.evaluate((field) => (field as HTMLInputElement).value)).toBe('20');

  await (await part('textbox', 'Name'))!.focus();
  // The field already holds "Ada", so the letters typed make it "Ada L.", the value by which the
  // last line recognises it.
  await page.keyboard.type(' L.');
  await (await part('button', 'Save'))!.press('Enter');
  await part('button', 'Saving…');
  await page.waitForSelector('::-p-text(Saved)');
  // Back where it was written.
  await page.waitForFunction(() => (document.activeElement as HTMLInputElement).value === 'Ada L.');
});

test('what takes something away wants a second thought, and what is under way is not closed over', async () => {
  await (await part('tab', 'Access 2 unread'))!.click();
  await part('switch', 'Background access');
  expect(await accessibilityFaults(page)).toEqual([]);

  const remove = (await part('button', 'Remove'))!;
  // A double click must get no further than the question. If its second half counted as the
  // confirmation, the button would not say "Confirm" here.
  await remove.click({ count: 2 });
  expect(await remove.evaluate((button) => button.textContent)).toBe('Confirm');
  await press('Escape');
  expect(await text('button', 'Remove')).toBe('Remove');

  await (await part('button', 'Add device'))!.click();
  await (await part('button', 'Add'))!.click();
  await part('button', 'Adding…');
  // Escape comes while the device is being added, and the dialog has to stay. It closes by itself
  // when that is done, which the last line waits for.
  await press('Escape');
  expect(await page.$('[role="dialog"]')).not.toBeNull();
  await page.waitForFunction(() => !document.querySelector('[role="dialog"]'));
});
