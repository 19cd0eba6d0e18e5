/** Installing skills and plugins, and taking them away again. */
import { type Body, readBody, refuse, required, textOf } from '../answers';
import { OFFERED_PLUGINS } from '../extensions/catalogue';
import { agentPlace, projectPlace, userPlace } from '../extensions/places';
import { type Fetched, fetchPackage, openAddress } from '../extensions/repository';
import type { App, Service } from '../service';
import { agentsOf } from '../state/agents';
import { extensionsOf, type Installed, type Place } from '../state/extensions';
import { fromFolder } from '../state/folders';
import { ownExtensionsOf } from '../state/own-extensions';
import { workspacesOf } from '../state/workspaces';

export function register(app: App, service: Service): void {
  const extensions = extensionsOf(service);

  app.get('/api/marketplace/plugins', (c) => {
    // Without a search text this is empty, and as each string includes the empty one, the whole
    // catalogue is listed. Otherwise name and description are searched as one text, without regard
    // to case.
    const wanted = (c.req.query('q') ?? '').trim().toLowerCase();
    const found = OFFERED_PLUGINS.filter(({ name, description }) =>
      `${name} ${description}`.toLowerCase().includes(wanted),
    );
    return c.json({ plugins: found.map(({ name, description }) => ({ name, description })) });
  });

  app.get('/api/installed', (c) => c.json({ items: extensions.installedBy(c.var.userId).map(wire) }));

  app.post('/api/install', async (c) => {
    const body = await readBody(c);
    // The place is worked out first, so an unknown scope is refused before anything is looked up
    // in the catalogue or fetched.
    const place = placeOf(c.var.userId, body);
    const kind = body.kind === 'skill' || body.kind === 'plugin' ? body.kind : refuse(422, 'Choose what to install.');
    if (body.source_type === 'marketplace') {
      // For a skill this is false and for an unknown plugin undefined; both end in the same 404,
      // because the marketplace offers plugins only.
      const offered = kind === 'plugin' && OFFERED_PLUGINS.find(({ name }) => name === body.plugin_name);
      if (!offered) refuse(404, 'The marketplace has no such plugin.');
      const source = { source_type: 'marketplace', source_url: '' };
      return c.json(wire(extensions.install(place, { kind: 'plugin', content: offered }, source)), 201);
    }
    if (body.source_type !== 'git') refuse(422, 'Choose where to install from.');
    const address = required(body, 'source_url');
    // Fetching is finished before install is called, so a package that can't be fetched leaves no
    // entry behind.
    const fetched: Fetched = await fetchPackage(kind, address, textOf(body.plugin_path).trim());
    // The source is recorded as openAddress returns it, not as the user typed it.
    const source = { source_type: 'git', source_url: openAddress(address) };
    return c.json(wire(extensions.install(place, fetched, source)), 201);
  });

  app.delete('/api/install/:id', (c) => {
    // Searching only the caller's items means that the id of another user's installation is
    // answered like one that doesn't exist.
    const item = extensions.installedBy(c.var.userId).find(({ id }) => id === c.req.param('id'));
    extensions.uninstall(item ?? refuse(404, 'This is not installed any more.'));
    return c.json({ uninstalled: true });
  });

  /** Also what the user has put into their folder themselves. */
  app.delete('/api/user/content', async (c) => {
    const { name = '' } = c.req.query();
    // Anything but "plugin", even a missing kind, is taken as a skill.
    const kind = c.req.query('kind') === 'plugin' ? 'plugin' : 'skill';
    const place = userPlace(c.var.userId);
    // Only an item of the user scope matches: a package of the same name that was installed for an
    // agent or a workspace stays.
    const item = extensions
      .installedBy(c.var.userId)
      .find((one) => one.place.scope === 'user' && one.kind === kind && one.content.name === name);
    // An installed item goes through uninstall. Only when there is none is the package removed
    // from the user's own folder, and if nothing was removed there either, the answer is 404.
    if (item) extensions.uninstall(item);
    else if (!(await fromFolder(ownExtensionsOf(service).removePackage(place, kind, name)))) {
      refuse(404, `There is no ${kind} of this name.`);
    }
    return c.json({ deleted: true });
  });

  // Turns the scope of a request into a place. An agent is named by its slug and a workspace by
  // its folder, both resolved for this user; the user scope needs nothing more.
  function placeOf(userId: string, { scope, agent_slug, project_dir }: Body): Place {
    if (scope === 'agent') return agentPlace(service, userId, textOf(agent_slug));
    if (scope === 'workspace') return projectPlace(service, userId, textOf(project_dir));
    return scope === 'user' ? userPlace(userId) : refuse(422, 'Choose for whom to install.');
  }

  // Takes the place and the content apart so that only the name and the fields of the scope go
  // out. Spreading false adds nothing, so a user's item has neither slug nor folder. Both are
  // looked up at the time of the answer and are left out of the JSON when the agent or workspace
  // is gone.
  function wire({ place: { userId, scope, id: placeId }, content, ...item }: Installed) {
    return {
      ...item,
      name: content.name,
      scope,
      ...(scope === 'agent' && { agent_slug: agentsOf(service).find(userId, placeId)?.slug }),
      ...(scope === 'workspace' && {
        workspace_id: placeId,
        project_dir: workspacesOf(service)
          .of(userId)
          .find(({ workspaceId }) => workspaceId === placeId)?.path,
      }),
    };
  }
}
