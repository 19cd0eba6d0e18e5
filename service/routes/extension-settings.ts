/** Adding and removing single hooks, permission rules and MCP servers. */
import { isPlainObject, isText } from '../../desktop/src/shared/values';
import { type Body, readBody, refuse, required } from '../answers';
import { levelOf } from '../extension-levels';
import { type Hook, readHook, serversOf } from '../extensions/package';
import { agentPlace, placeToChange, userPlace, workspacePlace } from '../extensions/places';
import type { App, Service } from '../service';
import { extensionsOf, RULE_SECTIONS, type RuleSection } from '../state/extensions';
import { fromFolder } from '../state/folders';
import { ownExtensionsOf } from '../state/own-extensions';
import { ownThread } from '../thread-access';

/**
 * The by-scope routes let placeToChange work out from the request which level is meant. Changes go
 * through extensions.change, whose callback gets the present settings and returns only the parts
 * that become different.
 */
export function register(app: App, service: Service): void {
  const extensions = extensionsOf(service);
  const own = ownExtensionsOf(service);

  app.post('/api/hooks/entry/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const added = hookOf(await readBody(c));
    extensions.change(place, ({ hooks }) => {
      // A place keeps one hook for an event and pattern, so a second one with the same pair adds
      // its commands to the first.
      const known = hooks.find((hook) => isSameMatcher(hook, added));
      if (!known) return { hooks: [...hooks, added] };
      // Only new commands are appended: with a and b known, adding b and c gives a, b, c. Sending
      // the same hook twice therefore changes nothing.
      const commands = [...known.commands, ...added.commands.filter((command) => !holds(known, command))];
      return { hooks: hooks.map((hook) => (hook === known ? { ...hook, commands } : hook)) };
    });
    return c.json({ saved: true });
  });

  app.delete('/api/hooks/entry/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const removed = hookOf(await readBody(c));
    const known = extensions.of(place).hooks.find((hook) => isSameMatcher(hook, removed));
    // Commands that were added meanwhile stay.
    const commands = known?.commands.filter((command) => !holds(removed, command)) ?? [];
    // Either the place has no such hook or none of the commands were in it. The hook may then come
    // from the place's folder, so removal is tried there, and 404 follows only if that fails too.
    if (!known || commands.length === known.commands.length) {
      if (!(await fromFolder(own.removeHook(place, removed)))) refuse(404, 'This hook is not there any more.');
      return c.json({ removed: true });
    }
    // A hook that still has commands stays with those, and one without any is dropped by the empty
    // list. The hook is recognised by identity, so change must hand out the same objects that
    // extensions.of gave above.
    extensions.change(place, ({ hooks }) => ({
      hooks: hooks.flatMap((hook) => (hook !== known ? hook : commands.length ? { ...hook, commands } : [])),
    }));
    return c.json({ removed: true });
  });

  app.post('/api/permissions/entry/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const body = await readBody(c);
    const section = sectionOf(body.section);
    const rule = required(body, 'rule');
    // The rule is taken out before it is appended, so it stands in the section once: adding A to
    // A, B gives B, A. The other sections are left as they are, unlike in the decisions route
    // below.
    extensions.change(place, ({ permissions }) => ({
      permissions: { ...permissions, [section]: [...permissions[section].filter((known) => known !== rule), rule] },
    }));
    return c.json({ saved: true });
  });

  app.delete('/api/permissions/entry/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const body = await readBody(c);
    const section = sectionOf(body.section);
    const { permissions } = extensions.of(place);
    const left = permissions[section].filter((rule) => rule !== body.rule);
    // Equal lengths mean that the filter took nothing out, so the rule was not in this section,
    // even if another section has it.
    if (left.length === permissions[section].length) refuse(404, 'This rule is not there any more.');
    extensions.change(place, () => ({ permissions: { ...permissions, [section]: left } }));
    return c.json({ removed: true });
  });

  /** Each rule gets the one decision, whatever was decided before. */
  app.put('/api/workspace/:id/permissions/decisions', async (c) => {
    const place = workspacePlace(service, c.var.userId, c.req.param('id'));
    const { rules, decision } = await readBody(c);
    const chosen = sectionOf(decision);
    // An empty list passes and leaves the rules as they were.
    if (!Array.isArray(rules) || !rules.every(isText)) refuse(422, 'The rules are missing.');
    extensions.change(place, ({ permissions }) => {
      // Builds one section anew: the decided rules leave it, and only the chosen section gets them
      // back at its end. With allow A, B and deny C, deciding "ask" for A and C leaves allow B and
      // an empty deny, and puts A, C at the end of ask. A rule decided here thus stands in one
      // section only.
      const decided = (section: RuleSection) => [
        ...permissions[section].filter((rule) => !rules.includes(rule)),
        ...(section === chosen ? rules : []),
      ];
      return { permissions: { allow: decided('allow'), deny: decided('deny'), ask: decided('ask') } };
    });
    return c.json({ saved: true });
  });

  app.post('/api/mcp/server/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const body = await readBody(c);
    const name = required(body, 'name');
    const config = isPlainObject(body.server) ? body.server : refuse(422, 'The server is missing.');
    // One of the two is needed: a command to start the server, or a url under which it runs.
    if (!isText(config.command) && !isText(config.url)) refuse(422, 'A server needs a command or an address.');
    const { servers } = extensions.of(place);
    // Names are unique among the servers stored for one place, as removal goes by name. Another
    // level may use the same name, and the effective route settles which one counts.
    if (servers.some((server) => server.name === name)) refuse(409, `There is a server "${name}" already.`);
    extensions.change(place, () => ({ servers: [...servers, { name, config }] }));
    return c.json({ saved: true });
  });

  app.delete('/api/mcp/server/by-scope', async (c) => {
    const place = placeToChange(service, c);
    const removed = c.req.query('name') ?? '';
    const { servers } = extensions.of(place);
    const left = servers.filter(({ name }) => name !== removed);
    // Servers stored for the place are tried first and those of its folder second, so a name found
    // in both needs two calls to go away.
    if (left.length < servers.length) extensions.change(place, () => ({ servers: left }));
    else if (!(await fromFolder(own.removeServer(place, removed)))) refuse(404, 'This server is not there any more.');
    return c.json({ removed: true });
  });

  app.get('/api/mcp/config/by-scope', async (c) => {
    const { scope } = c.req.query();
    // The system scope has no servers and is answered without asking for a place.
    const mcpServers = scope === 'system' ? {} : (await levelOf(service, placeToChange(service, c))).mcpServers;
    return c.json({ config: { mcpServers } });
  });

  // Any source but "workspace", a missing one included, means the user's own level.
  const sourcePlace = (userId: string, { source, workspace_id = '' }: Record<string, string>) =>
    source === 'workspace' ? workspacePlace(service, userId, workspace_id) : userPlace(userId);

  app.get('/api/mcp/config', async (c) => {
    const place = sourcePlace(c.var.userId, c.req.query());
    return c.json({ config: { mcpServers: (await levelOf(service, place)).mcpServers } });
  });

  app.put('/api/mcp/config', async (c) => {
    const { config } = await readBody(c);
    const byName = isPlainObject(config) ? config.mcpServers : undefined;
    if (!isPlainObject(byName)) refuse(422, 'The servers are missing.');
    // Replaces the whole list of the place, while the POST route above adds a single server. A
    // server that is not in the sent config is gone afterwards.
    extensions.change(sourcePlace(c.var.userId, c.req.query()), () => ({ servers: serversOf(byName) }));
    return c.json({ config });
  });

  /** What an agent has in a conversation: the nearest level wins a name. */
  app.get('/api/mcp/effective', async (c) => {
    const { userId, agentSlug, workspaceId } = ownThread(service, c.var.userId, c.req.query('thread_id') ?? '');
    // The order decides: Object.fromEntries keeps the last entry for a name. If user and workspace
    // both have a server "files", the workspace's config is the one that is sent. Promise.all
    // returns the levels in this order, whichever is read first.
    const places = [userPlace(userId), agentPlace(service, userId, agentSlug)];
    if (workspaceId) places.push(workspacePlace(service, userId, workspaceId));
    const levels = await Promise.all(places.map((place) => levelOf(service, place)));
    const servers = levels.flatMap(({ mcpServers }) => Object.entries(mcpServers));
    return c.json({ config: { mcpServers: Object.fromEntries(servers) } });
  });

  app.post('/api/mcp/server/metadata', () => refuse(501, 'The local service does not connect to MCP servers.'));
}

/**
 * A missing event, an empty one, and a matcher from which readHook gets nothing all end in the
 * same 422, so the callers always work with a complete hook.
 */
const hookOf = ({ event, matcher }: Body): Hook =>
  (isText(event) && event && readHook(event, matcher)) || refuse(422, 'A hook needs an event and a command.');

/**
 * Commands are left out on purpose of the comparison: adding and removing first find the hook by
 * this pair and then look at its commands.
 */
const isSameMatcher = (a: Hook, b: Hook): boolean => a.event === b.event && a.pattern === b.pattern;

/**
 * Type and command text decide. Two commands that differ in anything else count as the same one.
 */
const holds = ({ commands }: Hook, wanted: Hook['commands'][number]): boolean =>
  commands.some(({ type, command }) => type === wanted.type && command === wanted.command);

/**
 * Returns the entry of the list and not the input, which gives unknown request data its type
 * without a cast.
 */
const sectionOf = (value: unknown): RuleSection =>
  RULE_SECTIONS.find((section) => section === value) ?? refuse(422, 'Choose to allow, deny or ask.');
