/** The agents view of a window, as somebody uses it who shapes an agent, and the agents as other devices have them. */
import type { Page } from 'puppeteer-core';
import type { LocalService } from '../service';
import type { AccountTokens } from '../service/control';

/** `page` is asked for as it is needed: tests begin before their window is there. */
export const agentsPage = (page: () => Page) => ({
  field: (name: string) => page().locator(`::-p-aria([name="${name}"][role="textbox"])`),
  typed: (name: string) =>
    page().$eval(`::-p-aria([name="${name}"][role="textbox"])`, (found) => (found as HTMLInputElement).value),
  text: () => page().$eval('main', ({ textContent }) => textContent),
  openTab: (name: string) => page().locator(`::-p-aria([name="${name}"][role="tab"])`).click(),
  open: (name: string) => page().locator(`[aria-label="Agents"] li button::-p-text(${name})`).click(),
  choose: async (label: string, option: string) => {
    await page().locator(`::-p-aria([name="${label}"][role="combobox"])`).click();
    await page().keyboard.type(option);
    await page().keyboard.press('Enter');
  },
  /** Somebody comes back to the window. */
  lookAgain: () => page().evaluate(() => void window.dispatchEvent(new Event('focus'))),
});

/** Another device of the same user. */
export const otherDevice =
  (service: () => LocalService, account: () => AccountTokens) =>
  async (path: string, method = 'GET', body?: object) => {
    const headers = { Authorization: `Bearer ${account().accessToken}`, 'Content-Type': 'application/json' };
    return (await fetch(service().url + path, { method, headers, body: JSON.stringify(body) })).json();
  };
