/** The page on which people sign in with their browser. */
import { html, raw } from 'hono/html';

/**
 * What has to survive the round trip through the form: `loginPage` writes all three into hidden
 * fields, and they come back with the email and password.
 */
export interface LoginRequest {
  callback: string;
  state: string;
  provider?: 'google' | 'apple';
}

/**
 * The keys must match the values of `provider`, since the title and the hint look their label up
 * here.
 */
const PROVIDERS = { google: 'Google', apple: 'Apple' };

/**
 * Rules name colours only through the variables at the top, so the dark scheme just redefines
 * those. A new colour needs a value in both sets.
 */
const STYLE = `
  :root { color-scheme: light dark; --ground: #faf9f6; --raised: #fff; --line: #e4e2dd; --ink: #2e2d2b; --soft: #6b6963;
    --accent: #1f6b57; --on-accent: #fff; --error: #b3372b; }
  @media (prefers-color-scheme: dark) { :root { --ground: #21211f; --raised: #31312e; --line: #3d3c39; --ink: #e0dfdb;
    --soft: #a8a59d; --accent: #6fc3a8; --on-accent: #17211e; --error: #f08a7e; } }
  * { box-sizing: border-box; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: var(--ground);
    color: var(--ink); font: 14px/1.55 Inter, system-ui, sans-serif; }
  main { width: 100%; max-width: 340px; }
  svg { display: block; width: 40px; height: 40px; margin-bottom: 20px; color: var(--accent); }
  h1 { margin: 0 0 4px; font-size: 22px; font-weight: 600; letter-spacing: -0.01em; }
  p { margin: 0 0 24px; color: var(--soft); }
  label { display: block; margin-bottom: 16px; font-size: 13px; font-weight: 500; }
  input { display: block; width: 100%; height: 40px; margin-top: 6px; padding: 0 12px; border: 1px solid var(--line);
    border-radius: 10px; background: var(--raised); color: inherit; font: inherit; }
  input:focus-visible, button:focus-visible { outline: 2px solid var(--accent); outline-offset: 1px; }
  button { width: 100%; height: 40px; margin-top: 8px; border: 0; border-radius: 10px; background: var(--accent);
    color: var(--on-accent); font: inherit; font-weight: 600; cursor: pointer; }
  [role=alert] { margin: 0 0 16px; color: var(--error); }
`;

/**
 * The square takes `currentColor`, which the `svg` rule in `STYLE` sets to the accent, and the
 * strokes use `--on-accent`. The mark therefore follows the light and dark schemes, but depends on
 * that style sheet.
 */
const MARK = `<svg viewBox="0 0 40 40" aria-hidden="true"><rect width="40" height="40" rx="10" fill="currentColor"/>
  <path d="M13 10v20M27 10 15 20l12 10" fill="none" stroke="var(--on-accent)" stroke-width="3.5" stroke-linecap="round"
  stroke-linejoin="round"/></svg>`;

/**
 * The defaults suit a first visit. With `email` and `problem` the same page can be shown again,
 * with the address filled in and the message above the fields; the password is not put back.
 */
export function loginPage({ callback, state, provider }: LoginRequest, email = '', problem = '') {
  const title = provider ? `Continue with ${PROVIDERS[provider]}` : 'Sign in to Kavu';
  const hint = provider
    ? `This service runs on your computer and plays ${PROVIDERS[provider]}. Any address and password will do.`
    : 'New here? The same two fields make your account.';
  // `html` escapes the values put into it, such as `email`, `state` and `problem`. `raw` is kept
  // for the two constants above, whose markup and quotes would break if escaped. The nested `html`
  // for the alert is not escaped a second time. Without a provider the hidden field is sent empty
  // rather than left out.
  return html`<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>${title}</title>
    <style>${raw(STYLE)}</style>
  </head>
  <body>
    <main>
      ${raw(MARK)}
      <h1>${title}</h1>
      <p>${hint}</p>
      <form method="post" action="/auth/login">
        ${problem ? html`<div role="alert">${problem}</div>` : ''}
        <label>Email<input name="email" type="email" value="${email}" autocomplete="email" required autofocus /></label>
        <label>Password<input name="password" type="password" autocomplete="current-password" minlength="8" required /></label>
        <input type="hidden" name="callback" value="${callback}" />
        <input type="hidden" name="state" value="${state}" />
        <input type="hidden" name="provider" value="${provider ?? ''}" />
        <button>Continue</button>
      </form>
    </main>
  </body>
</html>`;
}
