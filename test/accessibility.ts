import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Page, SerializedAXNode } from 'puppeteer-core';
import { expect } from 'vitest';

const axe = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/**
 * What the automated accessibility check finds on the page, or in a part of it, in dark and in light: names, roles and
 * contrast, targets under 24 px that stand too close, and fields whose placeholder is pale or their only label.
 */
export async function accessibilityFaults(page: Page, part = 'html'): Promise<string[][]> {
  if (!(await page.evaluate(() => 'axe' in globalThis))) {
    await page.evaluate(axe);
    await page.evaluate(() => {
      const { axe } = globalThis as unknown as { axe: typeof import('axe-core') };
      // The hint of whatever the pointer happens to rest on stands outside of the page's regions, and may.
      const regionMatcher = 'dialog, [role=dialog], [role=alertdialog], svg, [data-radix-popper-content-wrapper]';
      axe.configure({ checks: [{ id: 'region', options: { regionMatcher } }] });
    });
  }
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

/** The page as somebody has it who uses no mouse, sees little of it at once or listens. */
export function listenerOf(page: Page) {
  const withAllBelow = (node: SerializedAXNode | null): SerializedAXNode[] =>
    node ? [node, ...(node.children ?? []).flatMap(withAllBelow)] : [];
  const everything = async () => withAllBelow(await page.accessibility.snapshot());
  const told = ({ role, name, description = '' }: Partial<SerializedAXNode> = {}): string =>
    `${role} "${name}" ${description}`.trim();
  const places = async () => (await everything()).map(told);
  const focused = async () => told((await everything()).findLast((node) => node.focused));

  /** Whether anything of what has the focus is seen: in the window, and under nothing else. */
  const isInSight = () =>
    page.evaluate(() => {
      // A choice that is only there for the keyboard lies within the one that is seen.
      const active = document.activeElement!;
      const focus = active.clientWidth > 1 ? active : active.parentElement!;
      const { x, y, width, height } = focus.getBoundingClientRect();
      const shares = [0.1, 0.5, 0.9];
      return shares.some((across) =>
        shares.some((down) => focus.contains(document.elementFromPoint(x + width * across, y + height * down))),
      );
    });

  return {
    focused,

    /** What has been announced last. */
    heard: () => page.$eval('[role="log"][aria-live]', ({ lastChild }) => lastChild?.textContent),

    /** What has the focus comes to be this, and is seen. */
    async isAt(what: string): Promise<void> {
      await expect.poll(focused).toContain(what);
      await expect.poll(isInSight).toBe(true);
    },

    /** Goes there step by step, and sees each place on the way. */
    async goTo(what: string, isBackwards = false): Promise<void> {
      // It may still be on its way to the page.
      await expect.poll(async () => (await places()).some((place) => place.startsWith(what))).toBe(true);
      const way: string[] = [];
      while (!way.at(-1)?.startsWith(what)) {
        if (isBackwards) await page.keyboard.down('Shift');
        await page.keyboard.press('Tab');
        if (isBackwards) await page.keyboard.up('Shift');
        way.push(await focused());
        expect(await isInSight(), `${way.at(-1)} is in sight`).toBe(true);
        expect(way.length, `a way to ${what}: ${way.join(', ')}`).toBeLessThan(40);
      }
    },
  };
}
