/*
 * Serves people's own profile, picture, settings and event stream, a public page for each
 * username, and the intake of analytics and diagnostics. Handlers for a person load the account
 * through own with c.var.userId, which must be set before they run, change that object in place
 * and pass it to accounts.save. Checks end in refuse, and the code behind them counts on it not
 * returning. Reports go into the shared received state, from which service-control.ts reads them.
 */
import { html } from 'hono/html';
import { readBody, refuse, textOf } from '../answers';
import { receivedOf } from '../received';
import { type App, nowText, type Service } from '../service';
import { type Account, accountsOf } from '../state/accounts';
import { pictureAddress } from '../state/pictures';

/**
 * One character at each end and 1 to 62 between them make 3 to 64. "a-b" fits; "ab" is too short
 * and "-ab" starts with a hyphen.
 */
const USERNAME = /^[a-z0-9][a-z0-9_-]{1,62}[a-z0-9]$/;
/** Pictures of people travel inside the profile. */
const LARGEST_PICTURE = 5 * 1024 * 1024;

export function register(app: App, service: Service): void {
  const accounts = accountsOf(service);
  const received = receivedOf(service);

  /** A token outlives its account only when the data file was removed. */
  const own = (userId: string): Account => accounts.byId(userId) ?? refuse(401, 'This account no longer exists.');

  app.get('/api/user/profile', (c) => c.json(profileOf(own(c.var.userId))));

  app.patch('/api/user/profile', async (c) => {
    const account = own(c.var.userId);
    const { display_name, username, preferences, identity_links } = await readBody(c);
    // An absent username changes nothing and null gives the name up. The person's own current name
    // skips the checks, because byUsername would find this very account and call the name taken.
    if (username === null) account.username = '';
    else if (username !== undefined && username !== account.username) {
      const wanted = textOf(username);
      if (!USERNAME.test(wanted)) {
        refuse(422, 'Usernames are 3-64 characters: lowercase letters, numbers, hyphens, underscores.');
      }
      // No await stands between this look-up and the assignment, so two requests can't both find
      // the same name free.
      if (accounts.byUsername(wanted)) refuse(409, 'That username is taken.');
      account.username = wanted;
      account.usernameChangedAt = nowText();
    }
    if (display_name !== undefined) account.displayName = textOf(display_name);
    // Merges one level deep: { a: 1, b: 2 } patched with { b: 3 } gives { a: 1, b: 3 }, while a
    // nested object is replaced whole. Absent preferences spread to nothing.
    account.preferences = { ...account.preferences, ...(preferences as object) };
    // A string sets the link of its channel and any other value, such as null, removes it.
    // Channels that the request doesn't name keep their links.
    for (const [channel, id] of Object.entries((identity_links ?? {}) as Record<string, unknown>)) {
      if (typeof id === 'string') account.identityLinks[channel] = id;
      else delete account.identityLinks[channel];
    }
    accounts.save(account);
    return c.json(profileOf(account));
  });

  app.post('/api/user/profile/avatar', async (c) => {
    const { file } = await c.req.parseBody();
    if (!(file instanceof File) || !file.type.startsWith('image/')) refuse(400, 'Choose an image file.');
    // Exactly 5,242,880 bytes still pass. The check comes before the file is read, and base64 then
    // makes the text a third longer, about 7 million characters at the limit.
    if (file.size > LARGEST_PICTURE) refuse(413, 'Choose an image of at most 5 MB.');
    const account = own(c.var.userId);
    account.avatarUrl = `data:${file.type};base64,${Buffer.from(await file.arrayBuffer()).toString('base64')}`;
    accounts.save(account);
    return c.json({ avatar_url: account.avatarUrl });
  });

  app.post('/api/user/profile/avatar/shuffle', (c) => {
    const account = own(c.var.userId);
    // The time makes the text differ from one shuffle to the next; the id alone would be the same
    // each time.
    account.avatarUrl = pictureAddress(`${account.id} ${nowText()}`);
    accounts.save(account);
    return c.json({ profile: profileOf(account) });
  });

  app.get('/api/user/profile/share-link', (c) => {
    const { username } = own(c.var.userId);
    if (!username) refuse(409, 'Choose a username first.');
    return c.json({ share_url: `${new URL(c.req.url).origin}/people/${username}` });
  });

  /** Where a shared link leads. It shows what everybody may know of a person. */
  app.get('/people/:username', (c) => {
    const person = accounts.byUsername(c.req.param('username')) ?? refuse(404, 'There is nobody of this name.');
    // The html tag escapes the values put into it, so a display name with angle brackets is shown
    // as text and not read as markup.
    return c.html(
      html`<!doctype html><title>${person.displayName || person.username}</title><p><img src="${person.avatarUrl}" alt="" width="96"></p><h1>${person.displayName}</h1><p>@${person.username} on Kavu</p>`,
    );
  });

  app.post('/api/user/account-deletion-request', (c) => {
    const account = own(c.var.userId);
    // Asking again keeps the time of the first request.
    account.deletionRequestedAt ??= nowText();
    accounts.save(account);
    return c.json({ message: 'We have your request and will write to you when your account is deleted.' });
  });

  app.get('/api/user/config', (c) => c.json(own(c.var.userId).config));

  app.patch('/api/user/config', async (c) => {
    const account = own(c.var.userId);
    account.config = { ...account.config, ...(await readBody(c)) };
    accounts.save(account);
    return c.json(account.config);
  });

  app.get('/api/user/events', (c) =>
    service.streams.answer(c, { kind: 'user', id: c.var.userId, userId: c.var.userId }),
  );

  app.post('/api/user-analytics/events', async (c) => {
    const { events, ...rest } = await readBody(c);
    if (!Array.isArray(events) || events.length < 1 || events.length > 50) refuse(422, 'Send 1 to 50 events.');
    // Fields beside events are shared by the whole batch, and an event's own field wins: { app:
    // 'x', events: [{ app: 'y' }, {}] } is stored with app 'y', then 'x'.
    received.analytics.push(...events.map((event) => ({ ...rest, ...event })));
    return c.json({ accepted: events.length });
  });

  app.post('/api/public/clients/diagnostics', async (c) => {
    const report = await readBody(c);
    // An application that ends before it has heard the answer sends the report again.
    const isKnown = received.diagnostics.some(({ event_id }) => event_id === report.event_id);
    if (!isKnown) received.diagnostics.push(report);
    return c.json({ accepted: true }, 202);
  });
}

/**
 * The account as its owner's application sees it. Empty names become null; config and
 * deletionRequestedAt are left out.
 */
const profileOf = (account: Account) => ({
  user_id: account.id,
  username: account.username || null,
  display_name: account.displayName || null,
  avatar_url: account.avatarUrl,
  username_last_changed_at: account.usernameChangedAt,
  preferences: account.preferences,
  identity_links: account.identityLinks,
});
