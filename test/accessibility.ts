import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from 'puppeteer-core';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** What the automated accessibility check finds on the page, or in a part of it, in dark and in light. */
export async function accessibilityFaults(page: Page, part = 'html'): Promise<string[][]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(axe);
  const faults: string[][] = [];
  for (const value of ['dark', 'light']) {
    await page.emulateMediaFeatures([{ name: 'prefers-color-scheme', value }]);
    const found = await page.evaluate(async (selector) => {
      // Colours are checked as they are at rest.
      for (const animation of document.getAnimations()) {
        if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish();
      }
      const { violations } = await (globalThis as unknown as { axe: typeof import('axe-core') }).axe.run(selector);
      return violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)]);
    }, part);
    faults.push(...found.map((fault) => [value, ...fault]));
  }
  return faults;
}
