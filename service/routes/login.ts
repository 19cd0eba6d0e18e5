/** Signing in with the browser. The tokens go to the application that opened the page and to nobody else. */
import type { Context } from 'hono';
import { refuse } from '../answers';
import { emailProblem, passwordProblem, WRONG_LOGIN } from '../credentials';
import { type LoginRequest, loginPage } from '../login-page';
import type { App, Env, Service } from '../service';
import { accountsOf } from '../state/accounts';
import { hashPassword, passwordMatches } from '../state/passwords';

/** The page's answer leads on to the application, which `form-action` has to allow. */
const POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; form-action 'self' http://127.0.0.1:* http://localhost:* kavu:; frame-ancestors 'none'";

export function register(app: App, service: Service): void {
  const accounts = accountsOf(service);

  app.get('/auth/login', (c) => page(c, loginRequest(c.req.query())));

  app.post('/auth/login', async (c) => {
    // A form field may also arrive as a file; it is turned into an empty text, so the code below
    // deals with strings only.
    const form = Object.fromEntries(
      Object.entries(await c.req.parseBody()).map(([name, value]) => [name, typeof value === 'string' ? value : '']),
    );
    // The callback comes back through the browser's form, so it is checked again here and not only
    // when the page was opened.
    const request = loginRequest(form);
    const { password = '' } = form;
    const email = (form.email ?? '').trim().toLowerCase();
    const problem = emailProblem(email) ?? passwordProblem(password);
    if (problem) return page(c, request, email, problem);
    // An unknown address gets a new account. Hashing takes time in which another request may
    // create the same one, which is why the next line asks for the account again before creating
    // it.
    const hash = accounts.byEmail(email) ? '' : await hashPassword(password);
    const account = accounts.byEmail(email) ?? accounts.create(email, { password: hash });
    // A new account passes as well, since its hash was just made from this password. If another
    // request was first, its password is the one that counts.
    if (!(await passwordMatches(password, account.password))) return page(c, request, email, WRONG_LOGIN);
    const answer = new URL(request.callback);
    const tokens = accounts.signIn(account);
    // The tokens and the unchanged state are added to the callback's query; other parameters that
    // it already has stay.
    for (const [name, value] of Object.entries({ ...tokens, state: request.state })) {
      answer.searchParams.set(name, value);
    }
    // Status 303 makes the browser go on with a GET, so the form with the password isn't posted
    // again to the callback.
    return c.redirect(answer.href, 303);
  });
}

function page(c: Context<Env>, request: LoginRequest, email?: string, problem?: string) {
  c.header('Content-Security-Policy', POLICY);
  // The page's own address carries callback and state; this keeps it out of the Referer header.
  c.header('Referrer-Policy', 'no-referrer');
  return c.html(loginPage(request, email, problem), problem ? 400 : 200);
}

/**
 * Both the GET and the POST go through here, so neither gets further with a callback that isn't
 * the application's. An unknown provider counts as none.
 */
function loginRequest({ callback = '', state = '', provider }: Record<string, string>): LoginRequest {
  if (!isApplication(callback)) refuse(400, 'Open this page from Kavu to sign in.');
  return { callback, state, provider: provider === 'google' || provider === 'apple' ? provider : undefined };
}

/**
 * Decides where tokens may be sent: to the kavu: scheme with the host auth-callback, or by plain
 * http to this machine on any port with the path /auth-callback. Parsing is tried first because
 * new URL throws on a text that is no address, such as a missing callback.
 */
function isApplication(callback: string): boolean {
  if (!URL.canParse(callback)) return false;
  const { protocol, hostname, pathname, host } = new URL(callback);
  if (protocol === 'kavu:') return host === 'auth-callback';
  return protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(hostname) && pathname === '/auth-callback';
}
