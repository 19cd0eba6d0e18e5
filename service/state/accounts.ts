/*
 * Keeps accounts, their sign-ins and the codes sent by e-mail, and issues the tokens that prove a
 * sign-in. A sign-in becomes a session in the data tables, and each renewal replaces its refresh
 * token and signs a new access token naming that session. Checking an access token therefore needs
 * both its signature and the stored session, which is how tokens can be ended before their time.
 * Codes and the listeners for new accounts live only in memory.
 */
import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto';
import type { Table } from '../data-file';
import { areaState, newId, nowText, type Service } from '../service';
import { pictureAddress } from './pictures';
import { type AccessClaims, ISSUER, readToken, signToken } from './tokens';

export interface Account {
  id: string;
  email: string;
  password?: string;
  username: string;
  displayName: string;
  avatarUrl: string;
  usernameChangedAt: string | null;
  preferences: Record<string, unknown>;
  identityLinks: Record<string, string>;
  config: Record<string, unknown>;
  createdAt: string;
  deletionRequestedAt?: string;
}

/** What others may know of a sign-in. */
export interface SignIn {
  id: string;
  userId: string;
  startedAt?: string;
  /** The installation of the application that it belongs to, once it has said so. */
  installation?: string;
}

/** One sign-in. Its refresh token changes with every use. */
interface Session extends SignIn {
  /**
   * Digest of the newest refresh token; the token itself is handed to the client and not stored.
   */
  refresh: string;
  /** Goes on working until the newer one was used: the answer that carried that one may have been lost. */
  earlierRefresh?: string;
  /**
   * Copied into each access token. Raising it voids the tokens that carry a lower number, while
   * the refresh token goes on working.
   */
  generation: number;
  /** Serves only to set a new password. */
  resetOnly?: boolean;
  /** When the sign-in proved the e-mail address by a code. */
  codeAt?: number;
}

export interface Tokens {
  access_token: string;
  refresh_token: string;
}

/**
 * The latest code for one address. The send times are carried over from code to code, because the
 * limit per minute counts sendings and not codes still in use.
 */
interface EmailedCode {
  code: string;
  expiresAt: number;
  attemptsLeft: number;
  sentAt: number[];
}

const CODE_LIFE_MS = 10 * 60_000;
const CODES_PER_MINUTE = 5;
/** How long after a code a new password may be set without the old one. */
const RESET_WINDOW_MS = 15 * 60_000;

/**
 * Addresses are stored and looked up in this form, so capitals and outer spaces make no second
 * account and no second code.
 */
const canonical = (email: string): string => email.trim().toLowerCase();
const digest = (text: string): string => createHash('sha256').update(text).digest('hex');

export class Accounts {
  private readonly accounts: Table<Account>;
  private readonly sessions: Table<Session>;
  private readonly secret: string;
  private readonly codes = new Map<string, EmailedCode>();
  private readonly created: ((account: Account) => void)[] = [];

  constructor(private readonly service: Service) {
    this.accounts = service.data.table('accounts');
    this.sessions = service.data.table('sign-ins');
    const keys = service.data.table<string>('keys');
    // Made only when the table holds none. Access tokens are signed and read with this one value,
    // so replacing it would void those already given out.
    this.secret = keys.get('tokens') ?? keys.set('tokens', randomBytes(32).toString('base64'));
  }

  all(): Account[] {
    return this.accounts.all();
  }

  byId(id: string): Account | undefined {
    return this.accounts.get(id);
  }

  byEmail(email: string): Account | undefined {
    const wanted = canonical(email);
    return this.all().find((account) => account.email === wanted);
  }

  byUsername(username: string): Account | undefined {
    // An empty name matches nobody, even if an account had an empty one.
    return this.all().find((account) => username && account.username === username);
  }

  /** Other areas give a new account what it begins with. */
  onCreated(listener: (account: Account) => void): void {
    // A listener hears only of accounts made after it was added; earlier ones are not reported to
    // it.
    this.created.push(listener);
  }

  /**
   * The given fields come last and so override the defaults, the derived user name among them.
   * Listeners run after the account is stored, so they can already look it up by its id.
   */
  create(email: string, fields: Partial<Account> = {}): Account {
    const id = randomUUID();
    const address = canonical(email);
    const account: Account = {
      id,
      email: address,
      username: this.freeUsername(address),
      displayName: '',
      avatarUrl: pictureAddress(id),
      usernameChangedAt: null,
      preferences: {},
      identityLinks: {},
      config: {},
      createdAt: nowText(),
      ...fields,
    };
    this.accounts.set(id, account);
    for (const listener of this.created) listener(account);
    return account;
  }

  save(account: Account): void {
    this.accounts.set(account.id, account);
  }

  signIn(account: Account, how: Pick<Session, 'resetOnly' | 'codeAt'> = {}, lifeSeconds?: number): Tokens {
    // The session is not stored yet: renew fills in the refresh digest and writes it to the table.
    const session: Session = {
      id: newId('sign'),
      userId: account.id,
      refresh: '',
      generation: 1,
      startedAt: nowText(),
      ...how,
    };
    return this.renew(session, account, lifeSeconds);
  }

  refresh(refreshToken: string): Tokens | null {
    // Both the current and the previous token are accepted. The one presented becomes the previous
    // one and renew sets a new current one: with T1 kept and T2 current, T1 yields T3 and voids
    // T2, while T2 yields T3 and voids T1.
    const hash = digest(refreshToken);
    const session = this.sessions.all().find(({ refresh, earlierRefresh }) => [refresh, earlierRefresh].includes(hash));
    const account = session && this.byId(session.userId);
    if (!session || !account) return null;
    session.earlierRefresh = hash;
    return this.renew(session, account);
  }

  /** The claims of an access token that is good at this moment. */
  check(accessToken: string): (AccessClaims & { resetOnly: boolean }) | null {
    const claims = readToken(accessToken, this.secret);
    const session = claims && this.sessions.get(claims.session_id);
    // The claims count seconds and the clock milliseconds, hence the factor. A token is refused
    // from the very second of its end, and also when its session is gone or its generation is
    // behind.
    if (!claims || !session || claims.generation < session.generation || claims.exp * 1000 <= Date.now()) return null;
    return { ...claims, resetOnly: session.resetOnly === true };
  }

  expireAccess(userId?: string): void {
    for (const session of this.openSessions(userId)) {
      session.generation++;
      this.sessions.set(session.id, session);
    }
  }

  signOut(userId?: string): void {
    for (const session of this.openSessions(userId)) this.sessions.delete(session.id);
  }

  sessionsOf(userId?: string): SignIn[] {
    return this.openSessions(userId);
  }

  endSession(id: string): void {
    this.sessions.delete(id);
  }

  nameInstallation(id: string, installation: string): void {
    // Writes only when the name differs, so a client may repeat it with every request. An unknown
    // session is ignored.
    const session = this.sessions.get(id);
    if (session && session.installation !== installation) this.sessions.set(id, { ...session, installation });
  }

  /** Whether both tokens belong to one sign-in that just proved its e-mail address. */
  mayResetPassword(accessToken: string, refreshToken: string): Account | null {
    const claims = this.check(accessToken);
    // The session comes from the access token, and the refresh token must then match that same
    // session. A sign-in without a code has no time in codeAt and fails before that comparison.
    const session = claims && this.sessions.get(claims.session_id);
    if (!session?.codeAt || Date.now() - session.codeAt > RESET_WINDOW_MS) return null;
    if (![session.refresh, session.earlierRefresh].includes(digest(refreshToken))) return null;
    return this.byId(session.userId) ?? null;
  }

  /** Makes a code for an address and prints it, or gives the seconds to wait for the next one. */
  sendCode(email: string): { retryAfterSeconds?: number } {
    const address = canonical(email);
    const now = Date.now();
    // Only sendings of the last 60 seconds count. If five remain and the oldest was 45 seconds
    // ago, the wait is 15 seconds; a refusal adds no time to the list, so asking too often does
    // not lengthen it.
    const sentAt = (this.codes.get(address)?.sentAt ?? []).filter((at) => at > now - 60_000);
    const [first] = sentAt;
    if (first !== undefined && sentAt.length >= CODES_PER_MINUTE) {
      return { retryAfterSeconds: Math.ceil((first + 60_000 - now) / 1000) };
    }
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    // Replaces any earlier code, which stops working at once, and gives the new one five attempts.
    this.codes.set(address, { code, expiresAt: now + CODE_LIFE_MS, attemptsLeft: 5, sentAt: [...sentAt, now] });
    this.service.print(`Code for ${address}: ${code}`);
    return {};
  }

  lastCode(email: string): string | undefined {
    return this.codes.get(canonical(email))?.code;
  }

  /** A code is good once. */
  takeCode(email: string, code: string): boolean {
    const address = canonical(email);
    const sent = this.codes.get(address);
    // The order matters: an expired code costs no attempt, and the attempt is counted before the
    // comparison, so wrong guesses use them up. After five of them even the right code is refused.
    if (!sent || sent.expiresAt < Date.now() || sent.attemptsLeft-- <= 0 || sent.code !== code.trim()) return false;
    // Spends the code instead of removing the entry, whose send times sendCode still needs for its
    // limit.
    sent.attemptsLeft = 0;
    return true;
  }

  private renew(session: Session, account: Account, lifeSeconds = this.service.settings.tokenLifeSeconds): Tokens {
    // The raw token exists only in the returned answer; the session keeps its digest, which is
    // what refresh compares.
    const refreshToken = randomBytes(32).toString('base64url');
    session.refresh = digest(refreshToken);
    this.sessions.set(session.id, session);
    const now = Math.floor(Date.now() / 1000);
    const claims: AccessClaims = {
      sub: account.id,
      iss: ISSUER,
      iat: now,
      exp: now + lifeSeconds,
      email: account.email,
      session_id: session.id,
      user_metadata: account.displayName ? { full_name: account.displayName, name: account.displayName } : {},
      generation: session.generation,
    };
    return { access_token: signToken(claims, this.secret), refresh_token: refreshToken };
  }

  /**
   * Without a user id this gives the sessions of everybody, so expireAccess and signOut called
   * without one reach all users.
   */
  private openSessions(userId?: string): Session[] {
    return this.sessions.all().filter((session) => userId === undefined || session.userId === userId);
  }

  private freeUsername(email: string): string {
    // Runs of other characters become one hyphen, and hyphens at the ends go: "ada.b+x" gives
    // "ada-b-x". Short names are filled up with zeros, so "al" becomes "al0", and if that is
    // taken, "al0-2", then "al0-3".
    const cleaned = (email.split('@')[0] ?? '').replace(/[^a-z0-9]+/g, '-').replace(/^-+|-+$/g, '');
    const base = cleaned.slice(0, 40).padEnd(3, '0');
    let name = base;
    for (let count = 2; this.byUsername(name); count++) name = `${base}-${count}`;
    return name;
  }
}

export const accountsOf = areaState((service) => new Accounts(service));
