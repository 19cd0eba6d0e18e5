/** What a person sees and does in a conversation. */
import type { Page } from 'puppeteer-core';
import { expect } from 'vitest';
import type { ServiceControl } from '../service/control';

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

/** The service has taken a prompt, and has said so. */
export const isTaken = (control: ServiceControl, prompt: string): Promise<void> =>
  expect
    .poll(() =>
      control
        .requests('POST', '/api/chat/message')
        .some(({ body, isAnswered }) => isAnswered && (body as { content: string }).content === prompt),
    )
    .toBe(true);

export const shows = (look: () => Promise<string>) => expect.poll(look);
