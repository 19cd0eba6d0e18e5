/** The two pages that the browser shows after a sign-in. Their texts are our own; nothing of a request enters them. */
const page = (title: string, heading: string, text: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; --ground: #faf9f6; --ink: #2e2d2b; --soft: #6b6963; }
  @media (prefers-color-scheme: dark) { :root { --ground: #21211f; --ink: #e0dfdb; --soft: #a8a59d; } }
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; padding: 24px; text-align: center;
    background: var(--ground); color: var(--ink); font: 16px/1.55 Inter, system-ui, sans-serif; }
  h1 { margin: 0 0 8px; font-size: 22px; font-weight: 600; }
  p { margin: 0; color: var(--soft); }
</style>
<main><h1>${heading}</h1>${text}</main>
</html>
`;

/**
 * Holds no data of the sign-in, so one string built on loading answers each successful GET; a POST
 * gets JSON instead.
 */
export const SIGNED_IN_PAGE = page('Signed in', 'Signed in!', '<p>You can return to Kavu. This tab can be closed.</p>');

/**
 * The message is put into the markup as it stands, so callers have to pass fixed text. A GET
 * without tokens, for example, passes 'Missing tokens', which the user reads above the advice to
 * try again.
 */
export const failurePage = (message: string): string =>
  page(
    'Kavu sign-in',
    "Couldn't sign you in to Kavu",
    `<p>${message}</p><p>You can close this tab and try signing in again from the desktop app.</p>`,
  );
