/** What a person sees and does in a conversation. */
import type { Page } from 'puppeteer-core';
import { expect } from 'vitest';

export function conversationPage(page: Page) {
  const textOf = (selector: string) => page.$$eval(selector, (found) => found.map((one) => one.textContent).join('\n'));

  return {
    textOf,
    transcript: () => textOf('[data-message-key]'),
    queue: () => textOf('ul[aria-label="Queued messages"] li'),
    attachments: () => textOf('ul[aria-label="Attachments"]'),
    errors: () => textOf('[role="alert"]'),
    /** What stands in the composer. */
    draft: () => page.$eval('textarea', ({ value }) => value),
    see: (text: string) => page.waitForSelector(`::-p-text(${text})`),

    /** Types where the focus is, as a person does who never touches the mouse. */
    async write(text: string): Promise<void> {
      await page.waitForFunction(() => document.activeElement instanceof HTMLTextAreaElement);
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
    },
  };
}

export const shows = (look: () => Promise<string>) => expect.poll(look);
