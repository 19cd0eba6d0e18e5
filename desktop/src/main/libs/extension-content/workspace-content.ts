/** What projects bring along for the agents that work in them. */
import type { AttachedWorkspaceMeta, LinkedWorkspaceGroup, WorkspaceContentTab } from '../../../shared/types';
import { asPlainObject, isPlainObject } from '../../../shared/values';
import { backendFetch, backendJson, pathSegment, REPLY_MS } from '../backend-client';
import { normalizeMcpEntries } from '../mcp-entries';
import { joinRules } from './entries';
import { type Miss, partlyRead } from './requests';

export async function getWorkspaceContentTab(
  workspaceId: string,
  tab: string,
  accept?: number[],
): Promise<WorkspaceContentTab> {
  const content = await backendJson<WorkspaceContentTab>(
    `/api/workspace/${pathSegment(workspaceId)}/content/${pathSegment(tab)}`,
    { timeoutMs: REPLY_MS, accept, fallback: ({ status }) => `Request failed (${status})` },
  );
  return content.tab === 'mcp' ? { ...content, mcpServers: normalizeMcpEntries(content.mcpServers) } : content;
}

/** The tab of a project that is shown among others: one that can't be read is left empty. */
export async function fetchWorkspaceContentTabSafe(
  workspaceId: string,
  tab: string,
  miss: Miss,
): Promise<WorkspaceContentTab | null> {
  if (!workspaceId) return null;
  try {
    // A project that the service doesn't know yet has nothing.
    const content = await getWorkspaceContentTab(workspaceId, tab, [404]);
    return content.tab === tab ? content : null;
  } catch (error) {
    return miss(error);
  }
}

/** The projects of a conversation. Only a lost connection fails; a refusal means that there are none. */
export async function fetchAttachedWorkspaceMeta(threadId: string): Promise<AttachedWorkspaceMeta[]> {
  if (!threadId) return [];
  const thread = encodeURIComponent(threadId);
  const path = `/api/chat/thread/${pathSegment(threadId)}/workspaces?client_session_id=${thread}`;
  const reply = await backendFetch(path, { timeoutMs: REPLY_MS });
  if (!reply.ok) return [];
  const workspaces = asPlainObject(await reply.json())?.workspaces;
  if (!Array.isArray(workspaces)) return [];
  return workspaces.filter(isPlainObject).map((workspace) => ({
    workspaceId: String(workspace.workspace_id ?? ''),
    path: String(workspace.path ?? ''),
    machineName: String(workspace.machine_name ?? ''),
    online: Boolean(workspace.online),
    isCurrent: Boolean(workspace.is_current),
  }));
}

type ItemsField = 'skills' | 'plugins' | 'hooks' | 'mcpServers';
type ItemOf<Field extends ItemsField> = NonNullable<WorkspaceContentTab[Field]>[number];

export const itemsOf = <Field extends ItemsField>(
  content: WorkspaceContentTab | null,
  field: Field,
): ItemOf<Field>[] => (Array.isArray(content?.[field]) ? (content[field] as ItemOf<Field>[]) : []);

export const fetchLinkedWorkspaceContentGroups = <Field extends ItemsField>(
  workspaces: AttachedWorkspaceMeta[],
  tab: string,
  field: Field,
): Promise<LinkedWorkspaceGroup<ItemOf<Field>>[]> =>
  eachProject(workspaces, tab, (content) => ({ items: itemsOf(content, field) }));

export const fetchLinkedWorkspacePermissions = (
  workspaces: AttachedWorkspaceMeta[],
): Promise<LinkedWorkspaceGroup<never>[]> =>
  eachProject(workspaces, 'permissions', (content) => ({ permissions: joinRules(content?.permissions) }));

const eachProject = <Found extends object>(
  workspaces: AttachedWorkspaceMeta[],
  tab: string,
  found: (content: WorkspaceContentTab | null) => Found,
) =>
  Promise.all(
    workspaces.map((workspace) =>
      partlyRead(async (miss) => ({
        ...workspace,
        ...found(await fetchWorkspaceContentTabSafe(workspace.workspaceId, tab, miss)),
      })),
    ),
  );
