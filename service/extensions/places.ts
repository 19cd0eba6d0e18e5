/** Which level a request speaks of, and that it is the user's own. */
import type { Context } from 'hono';
import { refuse } from '../answers';
import type { Env, Service } from '../service';
import { agentsOf } from '../state/agents';
import type { Place } from '../state/extensions';
import { workspacesOf } from '../state/workspaces';

export const userPlace = (userId: string): Place => ({ userId, scope: 'user', id: '' });

export function agentPlace(service: Service, userId: string, slug: string): Place {
  const agent = agentsOf(service).find(userId, slug) ?? refuse(404, 'Agent not found');
  return { userId, scope: 'agent', id: agent.id };
}

export function workspacePlace(service: Service, userId: string, workspaceId: string): Place {
  if (!workspacesOf(service).belongs(userId, workspaceId)) refuse(404, 'Workspace not found');
  return { userId, scope: 'workspace', id: workspaceId };
}

/** The project that lies in a folder: where several computers have it, the one in use. */
export function projectPlace(service: Service, userId: string, path: string): Place {
  const workspaces = workspacesOf(service);
  const [project] = workspaces
    .of(userId)
    .filter((workspace) => workspace.path === path)
    .sort(
      (a, b) =>
        Number(workspaces.isOnline(b.workspaceId)) - Number(workspaces.isOnline(a.workspaceId)) ||
        b.lastActive.localeCompare(a.lastActive),
    );
  return project ? workspacePlace(service, userId, project.workspaceId) : refuse(404, 'There is no project here.');
}

/** The level that a change is meant for; what comes with Kavu or with a plugin can't be changed. */
export function placeToChange(service: Service, c: Context<Env>): Place {
  const { userId } = c.var;
  const { scope, agent_slug = '', workspace_id = '' } = c.req.query();
  if (scope === 'user') return userPlace(userId);
  if (scope === 'agent') return agentPlace(service, userId, agent_slug);
  if (scope === 'workspace') return workspacePlace(service, userId, workspace_id);
  return refuse(422, 'Only the settings of a user, an agent or a project can be changed.');
}
