/*
 * Signs users in by password or by a code sent to their email address, and creates accounts on the
 * way. The helpers at the end read and check the input, and a successful sign-in goes through
 * `accounts.signIn`, whose result is the answer. Resetting a password takes three calls in order:
 * ask for a code, trade it for tokens marked for resetting only, then send the new password along
 * with those tokens.
 */
import { type Body, bearerToken, readBody, refuse, required, textOf } from '../answers';
import { emailProblem, passwordProblem, WRONG_LOGIN } from '../credentials';
import type { App, Service } from '../service';
import { type Account, accountsOf } from '../state/accounts';
import { hashPassword, passwordMatches } from '../state/passwords';
import { ISSUER } from '../state/tokens';

const WRONG_CODE = 'That code is not right or no longer valid.';

export function register(app: App, service: Service): void {
  const accounts = accountsOf(service);

  app.get('/auth/issuer', (c) => c.json({ issuer: ISSUER }));

  app.post('/auth/refresh', async (c) => {
    const tokens = accounts.refresh(textOf((await readBody(c)).refresh_token));
    return tokens ? c.json(tokens) : refuse(401, 'Your session has ended. Sign in again.');
  });

  app.post('/auth/mobile/password/sign-in', async (c) => {
    const { email, password } = credentials(await readBody(c));
    const account = accounts.byEmail(email);
    // The comparison runs even where no account was found, and both failures get the same answer,
    // so it doesn't tell whether the address is known.
    if (!(await passwordMatches(password, account?.password)) || !account) refuse(401, WRONG_LOGIN);
    return c.json(accounts.signIn(account));
  });

  app.post('/auth/mobile/password/sign-up', async (c) => {
    const { email, password } = credentials(await readBody(c));
    if (accounts.byEmail(email)) refuse(409, 'This email has an account already. Sign in instead.');
    return c.json(accounts.signIn(await createAccount(email, password)));
  });

  app.post('/auth/email/password/continue', async (c) => {
    const { email, password } = credentials(await readBody(c));
    const account = accounts.byEmail(email);
    // One form serves for signing in and signing up: an unknown address gets an account right
    // here.
    if (!account) return c.json(accounts.signIn(await createAccount(email, password)));
    // Whoever signed up by code proves the address once more before a password counts.
    if (!account.password) return c.json({ password_confirmation_required: true });
    if (!(await passwordMatches(password, account.password))) refuse(401, WRONG_LOGIN);
    return c.json(accounts.signIn(account));
  });

  app.post('/auth/email/code/send', async (c) => {
    sendCode(addressOf(await readBody(c)));
    return c.json({ sent: true });
  });

  app.post('/auth/email/code/verify', async (c) => {
    const body = await readBody(c);
    const email = addressOf(body);
    const password = textOf(body.password);
    // Checked before the code is touched, so that a refused password doesn't cost the user their
    // code.
    if (password) checkPassword(password);
    if (!accounts.takeCode(email, required(body, 'token'))) refuse(401, WRONG_CODE);
    // Proving an unknown address by code creates its account, which has no password unless one was
    // sent along.
    const account = accounts.byEmail(email) ?? accounts.create(email);
    if (password) await setPassword(account, password);
    return c.json(accounts.signIn(account, { codeAt: Date.now() }));
  });

  app.post('/auth/email/password/reset', async (c) => {
    const email = addressOf(await readBody(c));
    // The answer doesn't tell whether the address has an account.
    if (accounts.byEmail(email)) sendCode(email);
    return c.json({ sent: true });
  });

  app.post('/auth/email/password/reset/verify', async (c) => {
    const body = await readBody(c);
    const account = accounts.byEmail(addressOf(body));
    // Unlike signing in by code, this never creates an account. A missing account and a wrong code
    // get the same answer.
    if (!account || !accounts.takeCode(account.email, required(body, 'token'))) refuse(401, WRONG_CODE);
    return c.json(accounts.signIn(account, { codeAt: Date.now(), resetOnly: true }));
  });

  app.post('/auth/email/password/reset/complete', async (c) => {
    const body = await readBody(c);
    // Needs both tokens: one from the header, the other from the body.
    const account = accounts.mayResetPassword(bearerToken(c), textOf(body.refresh_token));
    if (!account) refuse(401, 'Verify your recovery code again.');
    const password = textOf(body.password);
    checkPassword(password);
    await setPassword(account, password);
    // Ends the sessions opened under the old password. It has to come before the new sign-in,
    // which would otherwise be ended too.
    accounts.signOut(account.id);
    return c.json(accounts.signIn(account));
  });

  // A waiting time in the result means that the code was held back; the client gets the seconds
  // along with the 429.
  function sendCode(email: string): void {
    const { retryAfterSeconds } = accounts.sendCode(email);
    if (retryAfterSeconds) {
      refuse(429, 'A code was sent a moment ago.', { retry_after_seconds: retryAfterSeconds });
    }
  }

  // Nothing is awaited between the second look at the address and the creation, so two sign-ups at
  // the same moment can't both get through.
  async function createAccount(email: string, password: string): Promise<Account> {
    checkPassword(password);
    const hash = await hashPassword(password);
    // Somebody may have taken the address while the password was being hashed.
    if (accounts.byEmail(email)) refuse(409, 'This email has an account already. Sign in instead.');
    return accounts.create(email, { password: hash });
  }

  async function setPassword(account: Account, password: string): Promise<void> {
    account.password = await hashPassword(password);
    accounts.save(account);
  }
}

function addressOf(body: Body): string {
  // Lowercased before the check and before any lookup, so that different spellings of an address
  // lead to one account.
  const email = required(body, 'email').toLowerCase();
  const problem = emailProblem(email);
  if (problem) refuse(400, problem);
  return email;
}

function credentials(body: Body): { email: string; password: string } {
  // The password isn't checked against the rules here: signing in compares whatever was typed, and
  // only a new password goes through `checkPassword`.
  return { email: addressOf(body), password: textOf(body.password) };
}

function checkPassword(password: string): void {
  const problem = passwordProblem(password);
  if (problem) refuse(400, problem);
}
