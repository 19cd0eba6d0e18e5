import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from 'puppeteer-core';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/**
 * What the automated accessibility check finds on the page, or in a part of it, in dark and in light: names, roles and
 * contrast, targets under 24 px that stand too close, and fields whose placeholder is pale or their only label.
 */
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
      const { axe } = globalThis as unknown as { axe: typeof import('axe-core') };
      const { violations } = await axe.run(selector, { rules: { 'target-size': { enabled: true } } });
      return violations.map(({ id, nodes }) => [id, ...nodes.map(({ html }) => html)]);
    }, part);
    faults.push(...[...found, ...(await placeholderFaults(page, part))].map((fault) => [value, ...fault]));
  }
  return faults;
}

/** The automated check lets a placeholder pass for a label, and doesn't see its colour. */
const placeholderFaults = (page: Page, part: string): Promise<string[][]> =>
  page.evaluate((selector) => {
    const paint = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
    /** Of the colours painted one over the other. */
    const luminance = (colours: string[]): number => {
      for (const colour of colours) {
        paint.fillStyle = colour;
        paint.fillRect(0, 0, 1, 1);
      }
      const [red, green, blue] = [...paint.getImageData(0, 0, 1, 1).data].map((value) => {
        const part = value / 255;
        return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
      });
      return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
    };
    const contrast = (field: Element): number => {
      const grounds: string[] = [];
      for (let at: Element | null = field; at; at = at.parentElement)
        grounds.unshift(getComputedStyle(at).backgroundColor);
      const [dark, light] = [luminance(grounds), luminance([getComputedStyle(field, '::placeholder').color])].sort();
      return (light! + 0.05) / (dark! + 0.05);
    };
    return [...document.querySelectorAll<HTMLInputElement>(`${selector} :is(input, textarea)`)]
      .filter(({ placeholder, disabled }) => placeholder && !disabled)
      .flatMap((field) => [
        ...(field.labels?.length || field.ariaLabel || field.ariaLabelledByElements?.length
          ? []
          : [['placeholder-as-label', field.outerHTML]]),
        ...(contrast(field) < 4.5 ? [['placeholder-contrast', String(contrast(field)), field.outerHTML]] : []),
      ]);
  }, part);
