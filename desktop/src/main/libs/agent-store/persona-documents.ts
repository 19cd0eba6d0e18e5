/** Persona documents as the service holds them; it reaches the machine that the agent lives on. */
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { AgentDocsState } from '../../../shared/types';
import { bodyText } from '../backend-client';
import { agentPath, backendFetch } from './request';

/**
 * Loads and saves an agent's two persona texts through the service's `/docs` routes. The strict
 * read throws, the best-effort read turns that failure into empty texts with a reason, and the
 * write ends in one error whether the service refused or the connection broke. Reading and writing
 * both take status 409 to mean that the agent's machine is offline.
 */
export interface AgentDocs {
  soul_md: string;
  identity_md: string;
}

export type PersonaDocName = 'SOUL.md' | 'IDENTITY.md';

export const EMPTY_AGENT_DOCS_STATE: AgentDocsState = { soul_md: '', identity_md: '', docsAvailable: false };

const OFFLINE = "the agent's machine is offline. Start the desktop app on that machine and try again.";

export async function fetchAgentDocs(slug: string): Promise<AgentDocs> {
  const reply = await backendFetch(agentPath(slug, '/docs'));
  if (reply.status === 409) throw new Error(`Cannot load agent docs — ${OFFLINE}`);
  if (!reply.ok) throw new Error(`Failed to load agent docs: ${(await bodyText(reply)) || `HTTP ${reply.status}`}`);
  const docs = (await reply.json()) as Partial<AgentDocs> | null;
  // A missing or null field, or a body of `null`, becomes an empty text, so callers get two
  // strings in any case.
  return { soul_md: docs?.soul_md || '', identity_md: docs?.identity_md || '' };
}

export async function fetchAgentDocsBestEffort(slug: string): Promise<AgentDocsState> {
  try {
    return { ...(await fetchAgentDocs(slug)), docsAvailable: true };
  } catch (error) {
    reportHandled(error);
    const docsError = errorText(error, 'Agent persona files are currently unavailable.');
    // Only `docsAvailable` tells these empty texts from documents that really are blank.
    return { ...EMPTY_AGENT_DOCS_STATE, docsError };
  }
}

export async function writeAgentDoc(slug: string, docName: PersonaDocName, content: string): Promise<void> {
  let detail: string;
  try {
    const reply = await backendFetch(agentPath(slug, `/docs/${encodeURIComponent(docName)}`), {
      method: 'PUT',
      body: JSON.stringify({ content }),
    });
    if (reply.ok) return;
    // An empty detail selects the offline message at the end, so a refusal without a text needs
    // the words 'unknown error' to stay apart from it.
    if (reply.status === 409) detail = '';
    else detail = (await bodyText(reply)) || 'unknown error';
  } catch (error) {
    reportHandled(error);
    detail = errorText(error, 'unknown error');
  }
  throw new Error(detail ? `Failed to save ${docName}: ${detail}` : `Cannot save ${docName} — ${OFFLINE}`);
}
