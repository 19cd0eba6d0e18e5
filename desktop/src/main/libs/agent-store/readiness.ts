/** Before a session of an agent runs, the agent's local folder is complete: one preparation per agent at a time. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { singleFlight } from '../../../shared/async';
import type { AgentRecord } from '../../../shared/types';
import { failureOf, repeatRead } from '../backend-client';
import { hasStarterTemplateExtras, seedTemplateExtras } from '../seed-template-extras';
import { agentDirIn, ensureWorkspaceIn, getUserRoot } from './folders';
import { ensureAgentDocsIn, PERSONA_FILES } from './local-documents';
import { agentPath, backendFetch } from './request';
import { starterTemplateDir } from './templates';

const seeding = singleFlight<string, void>();

export async function ensureLocalAgentFilesReady(
  agentSlug: string,
  agentData?: Pick<AgentRecord, 'slug'>,
): Promise<void> {
  const slug = String(agentSlug ?? '').trim();
  if (!slug) throw new Error('Agent slug is required to prepare local agent files.');
  const userRoot = await getUserRoot();
  return seeding(`${userRoot}\n${slug}`, () => prepare(userRoot, slug, agentData !== undefined));
}

async function prepare(userRoot: string, slug: string, known: boolean): Promise<void> {
  if (isComplete(userRoot, slug)) {
    const extras = starterTemplateDir(slug);
    if (extras) seedTemplateExtras(extras, agentDirIn(userRoot, slug));
    return;
  }
  if (!known) {
    // Every prompt to the agent waits for this: no single lost answer may send it back.
    await repeatRead(async (timeoutMs) => {
      const reply = await backendFetch(agentPath(slug), { signal: AbortSignal.timeout(timeoutMs), isUrgent: true });
      if (!reply.ok) throw failureOf(reply, `Failed to load agent metadata for ${slug} (${reply.status})`);
    });
  }
  ensureWorkspaceIn(userRoot, slug);
  ensureAgentDocsIn(userRoot, slug);
}

/** Only a starter agent can be complete: both documents and every extra of its template are there. */
function isComplete(userRoot: string, slug: string): boolean {
  const folder = agentDirIn(userRoot, slug);
  const extras = starterTemplateDir(slug);
  return (
    extras !== null &&
    PERSONA_FILES.every((name) => existsSync(join(folder, name))) &&
    hasStarterTemplateExtras(extras, folder)
  );
}
