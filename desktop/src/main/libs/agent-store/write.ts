/**
 * Creating, changing and deleting agents. The service stores an agent first; when the local or document work
 * that follows fails, the service's change is undone, so that the two do not drift apart.
 */
import { existsSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { assertOk } from '../../../shared/api-errors';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentCard, AgentConfig, AgentProject, AgentRecord } from '../../../shared/types';
import { agentDirIn, ensureWorkspaceIn, getUserRoot, isValidSlug, workspaceDirIn } from './folders';
import { writeAgentIn } from './local-documents';
import { freeHandle, isWayToWorkspace, leaveWayToWorkspace, removeWayToWorkspace } from './moved-workspace';
import { fetchAgentDocs, type PersonaDocName, writeAgentDoc } from './persona-documents';
import { buildLocalAgentFromServer, fetchStructuredAgentState, readAgent, type StructuredAgentState } from './read';
import { buildDefaultProject, buildStructuredPayload, configPayload, isLocalAgent, validateConfig } from './records';
import { agentPath, backendFetch, bodyRecord } from './request';

/**
 * Keeps three places in step when an agent is created, updated, renamed or deleted: the service's
 * record, the local folder and the persona documents. Creation and update build a payload, change
 * the service, do the local and document work, and then assemble the resulting record. A failure
 * in that later work leads to `undoCreation` or `undoUpdate`; these can fail too, and their error
 * texts then say what was left half done. `updateAgentConfig` and `deleteAgent` write no documents
 * and so have no undo step.
 */
const given = (text?: string): string | undefined => (text?.trim() ? text : undefined);

export async function createAgent(
  slug: string,
  card: AgentCard,
  config: AgentConfig,
  project?: AgentProject,
  soulMd?: string,
  identityMd?: string,
): Promise<AgentRecord> {
  if (!isValidSlug(slug)) {
    throw new Error(`Invalid slug: "${slug}". Use lowercase letters, numbers, and hyphens (min 2 chars).`);
  }
  const userRoot = await getUserRoot();
  const folder = agentDirIn(userRoot, slug);
  // Must be asked before `ensureWorkspaceIn` below, which can create the folder. The answer
  // decides whether a failure may remove it.
  const folderIsNew = !existsSync(folder);
  const payload = buildStructuredPayload(
    slug,
    card,
    config,
    project ?? buildDefaultProject(ensureWorkspaceIn(userRoot, slug)),
    { includeAvatarUrl: true },
  );
  // Spares a folder that was there before this call, such as the one that stays behind when an
  // agent with the same slug is deleted.
  const removeNewFolder = () => {
    if (folderIsNew) removeLocalAgentDirBestEffort(folder);
  };
  let created: Record<string, unknown> | null;
  try {
    created = await requestCreation(payload);
  } catch (error) {
    // A second click on "Create" is refused too, and by then the first one's documents may be there.
    if (!existsSync(join(folder, 'SOUL.md'))) removeNewFolder();
    throw error;
  }
  try {
    // An earlier rename may have left a way to another agent's workspace under this slug; it goes
    // before the new files are written.
    removeWayToWorkspace(userRoot, slug);
    // Blank texts are passed on as undefined, which says that none was given.
    writeAgentIn(userRoot, slug, given(soulMd), given(identityMd));
  } catch (error) {
    reportHandled(error);
    // `undoCreation` throws on both of its paths, so the code below runs only when the files were
    // written.
    await undoCreation(slug, errorText(error), removeNewFolder);
  }
  // Null means that the creation went through but its reply held no readable record; the agent is
  // then read afresh.
  const agent = created ? await buildLocalAgentFromServer(userRoot, slug, created) : await readAgent(slug, userRoot);
  if (!agent) throw new Error('Agent was saved, but the server did not return readable agent state');
  return agent;
}

/** Time to look whether a request that got no answer was heard. */
const SECOND_LOOK_MS = 5000;

/**
 * Sends the creation once. When no reply comes, it looks the agent up, for the service may have
 * stored it before the connection broke. A success whose body is unreadable gives null, not an
 * error.
 */
async function requestCreation(
  payload: ReturnType<typeof buildStructuredPayload>,
): Promise<Record<string, unknown> | null> {
  let reply: Response;
  try {
    reply = await backendFetch('/api/agents', { method: 'POST', body: JSON.stringify(payload) });
  } catch (error) {
    const found = await backendFetch(agentPath(payload.slug), { signal: AbortSignal.timeout(SECOND_LOOK_MS) }).catch(
      () => null,
    );
    const made = found?.ok ? await bodyRecord(found) : null;
    // Matching name and description mark the agent found as the one that this request made. If
    // they differ, or nothing was found, the first error stands; a null `made` already fails the
    // comparison of names.
    if (made?.name !== payload.name || made.description !== payload.description) throw error;
    return made;
  }
  await assertOk(reply, `Create failed: ${reply.status}`);
  return bodyRecord(reply);
}

/**
 * The service's record goes first. If it cannot be deleted, the local folder stays and the message
 * asks for a cleanup; once it is gone, the folder follows and the message invites a retry.
 */
async function undoCreation(slug: string, reason: string, removeNewFolder: () => void): Promise<never> {
  try {
    await deleteAgentFromServer(slug);
  } catch (error) {
    reportHandled(error);
    throw new Error(
      `Agent metadata was created, but local markdown files could not be written (${reason}). Automatic rollback also failed (${errorText(error)}). Reload agents and clean up the partially created agent before retrying.`,
    );
  }
  removeNewFolder();
  throw new Error(
    `Agent creation failed while writing local markdown files (${reason}). The server-side agent was rolled back; retry after fixing local file access.`,
  );
}

/**
 * Swallows its own failure, so that the caller sees the error that caused the rollback.
 */
function removeLocalAgentDirBestEffort(folder: string): void {
  try {
    rmSync(folder, { recursive: true, force: true });
  } catch (error) {
    reportHandled(error);
    console.warn('[agents] Failed to remove local agent directory during rollback:', error);
  }
}

/**
 * An empty `newSlug`, or one equal to `slug`, means no rename. A document text that is undefined
 * is left alone, while an empty one is written.
 */
export async function updateAgent(
  slug: string,
  card: AgentCard,
  config: AgentConfig,
  updatedAt?: string,
  newSlug?: string,
  project?: AgentProject,
  soulMd?: string,
  identityMd?: string,
): Promise<AgentRecord> {
  const target = newSlug && newSlug !== slug ? newSlug : slug;
  const userRoot = await getUserRoot();
  if (target !== slug) {
    if (!isValidSlug(target)) throw new Error(`Invalid new slug: "${target}"`);
    // A folder that is merely a way left by a rename does not block the name.
    const isLeft = existsSync(agentDirIn(userRoot, target)) && !isWayToWorkspace(userRoot, target);
    // The folder of a deleted agent stays, and speaks for nobody.
    if (isLeft && (await backendFetch(agentPath(target))).status !== 404) {
      // Every status but 404 ends here, so a refused lookup stops the rename instead of risking a
      // clash.
      throw new Error(`Agent with slug "${target}" already exists`);
    }
  }
  // Carries the target slug, so that one PATCH changes the settings and renames the agent
  // together.
  const payload = buildStructuredPayload(target, card, config, movedProject(userRoot, slug, target, project));
  // Each entry holds the file name for the request, the matching field in the old documents for
  // the rollback, and the new text.
  const documents: [PersonaDocName, 'soul_md' | 'identity_md', string][] = [];
  if (soulMd !== undefined) documents.push(['SOUL.md', 'soul_md', soulMd]);
  if (identityMd !== undefined) documents.push(['IDENTITY.md', 'identity_md', identityMd]);
  // Has to be read before the PATCH; afterwards the service would give the new state, and
  // `undoUpdate` would have nothing to go back to.
  const previous = await fetchStructuredAgentState(userRoot, slug);
  // Only its own computer can take the agent's persona and memory along.
  if (target !== slug && previous && !isLocalAgent(previous.project.machine_id)) {
    const place = previous.project.machine_name || 'another computer';
    throw new Error(`This agent works on ${place}. Change its handle there, so that it keeps its persona and memory.`);
  }
  const previousDocs = documents.length ? await fetchAgentDocs(slug).catch(() => null) : null;

  // Addressed to the old slug, the one that the service knows until this request succeeds.
  const reply = await backendFetch(agentPath(slug), {
    method: 'PATCH',
    body: JSON.stringify({ ...payload, ...(updatedAt ? { updated_at: updatedAt } : {}) }),
  });
  await assertOk(reply, `Update failed: ${reply.status}`);
  const updated = await bodyRecord(reply);

  // These two record how far the work has got, so that `undoUpdate` reverts just what was done.
  let folderMoved = false;
  const saved: typeof documents = [];
  try {
    if (target !== slug && existsSync(agentDirIn(userRoot, slug))) {
      // Whatever still occupies the target's place has to give way before the folder can move
      // there.
      freeHandle(userRoot, target);
      renameSync(agentDirIn(userRoot, slug), agentDirIn(userRoot, target));
      folderMoved = true;
    }
    ensureWorkspaceIn(userRoot, target);
    for (const document of documents) {
      // Goes to `target`, since the PATCH has already renamed the agent. Writing one at a time
      // means that `saved` holds exactly the documents that got through.
      await writeAgentDoc(target, document[0], document[2]);
      saved.push(document);
    }
  } catch (error) {
    reportHandled(error);
    const failures = await undoUpdate();
    const reason = errorText(error);
    throw new Error(
      failures.length
        ? `Agent settings were updated, but markdown files could not be saved (${reason}). Automatic rollback was incomplete (${failures.join('; ')}). Reload the agent and retry.`
        : `Agent update failed while saving markdown files (${reason}). Structured changes were rolled back; retry after fixing document access.`,
    );
  }
  // Waits until the documents are saved, because `undoUpdate` moves the folder back only if
  // nothing stands in the old place.
  if (folderMoved) leaveWayToWorkspace(userRoot, slug, target);
  const agent = updated
    ? await buildLocalAgentFromServer(userRoot, target, updated)
    : await readAgent(target, userRoot);
  if (!agent) throw new Error('Agent was updated, but the server did not return readable agent state');
  return agent;

  // Collects failures instead of throwing, so that one failed step does not keep the later ones
  // from being tried. The server comes first, since the slug for the documents depends on it.
  async function undoUpdate(): Promise<string[]> {
    const failures: string[] = [];
    const attempt = async (what: string, work: () => unknown) => {
      try {
        await work();
      } catch (error) {
        reportHandled(error);
        failures.push(`${what}: ${errorText(error)}`);
      }
    };
    if (previous) await attempt('server rollback failed', () => rollbackStructuredAgentUpdate(target, previous));
    else failures.push('previous server state was unavailable');
    const [oldFolder, newFolder] = [agentDirIn(userRoot, slug), agentDirIn(userRoot, target)];
    if (folderMoved && existsSync(newFolder) && !existsSync(oldFolder)) {
      await attempt('local rename rollback failed', () => renameSync(newFolder, oldFolder));
    }
    if (previousDocs) {
      // A server rollback that went through has given the agent its old slug back. If it failed on
      // a rename from `a1` to `b2`, the agent still answers to `b2`, and the old texts go there.
      const owner = failures.length ? target : slug;
      for (const [name, field] of saved) {
        await attempt(`doc rollback failed for ${name}`, () => writeAgentDoc(owner, name, previousDocs[field]));
      }
    }
    return failures;
  }
}

/**
 * Addresses the agent by its current slug while the body carries the previous one, so this PATCH
 * reverts a rename as well as the settings.
 */
async function rollbackStructuredAgentUpdate(currentSlug: string, previous: StructuredAgentState): Promise<void> {
  const body = buildStructuredPayload(previous.slug, previous.card, previous.config, previous.project);
  const reply = await backendFetch(agentPath(currentSlug), { method: 'PATCH', body: JSON.stringify(body) });
  await assertOk(reply, `Rollback failed (${reply.status})`);
}

/** On a rename, a project that works in the agent's own default folder moves with it. */
function movedProject(
  userRoot: string,
  slug: string,
  target: string,
  project?: AgentProject,
): AgentProject | undefined {
  const path = project?.workspace_path.trim();
  if (!project || !path || slug === target) return project;
  // Makes spellings of one folder comparable: `agents\a1\workspace\` becomes
  // `agents/a1/workspace`.
  const normal = (value: string) => value.replaceAll('\\', '/').replace(/\/+$/, '');
  // The relative form names no computer, so it is rewritten whichever machine the project is bound
  // to. The absolute form below is compared with this machine's folders, which makes sense for a
  // local agent alone.
  if (normal(path) === `agents/${slug}/workspace`) return { ...project, workspace_path: `agents/${target}/workspace` };
  if (!isLocalAgent(project.machine_id.trim()) || normal(path) !== normal(workspaceDirIn(userRoot, slug)))
    return project;
  return { ...project, workspace_path: workspaceDirIn(userRoot, target) };
}

/**
 * Sends the configuration without card, slug or project, so the request says nothing about those.
 */
export async function updateAgentConfig(slug: string, config: AgentConfig, updatedAt?: string): Promise<AgentRecord> {
  const userRoot = await getUserRoot();
  const reply = await backendFetch(agentPath(slug), {
    method: 'PATCH',
    body: JSON.stringify({ ...configPayload(validateConfig(config)), ...(updatedAt ? { updated_at: updatedAt } : {}) }),
  });
  await assertOk(reply, `Update failed: ${reply.status}`);
  const updated = await bodyRecord(reply);
  const agent = updated ? await buildLocalAgentFromServer(userRoot, slug, updated) : await readAgent(slug, userRoot);
  if (!agent) throw new Error('Agent config was updated, but the server did not return readable agent state');
  return agent;
}

/**
 * A successful deletion with an unreadable body gives `{}`, so that finished work is not reported
 * as a failure.
 */
async function deleteAgentFromServer(slug: string): Promise<Record<string, unknown>> {
  const reply = await backendFetch(agentPath(slug), { method: 'DELETE' });
  await assertOk(reply, `Delete failed (${reply.status})`);
  return (await bodyRecord(reply)) ?? {};
}

/** Deletes the agent on the service; its local folder stays. */
export async function deleteAgent(slug: string): Promise<{ deletedThreadIds: string[] }> {
  const { deleted_thread_ids: ids } = await deleteAgentFromServer(slug);
  console.log(`[agents] Deleted from server: ${slug}`);
  // Blank ids and ids that are not text are dropped; a reply without the list gives an empty one.
  const isId = (id: unknown): id is string => typeof id === 'string' && id.trim() !== '';
  return { deletedThreadIds: Array.isArray(ids) ? ids.filter(isId) : [] };
}
