import type { AgentRecord } from '../../../shared/types';

/** Where an agent runs that another program brings along; it is managed there. */
export interface ExternalRuntimeBinding {
  id: string;
  /** "active" while it is connected. */
  status: string;
  runtime: string;
  machine_name?: string;
  project_path?: string;
}

export const externalRuntime = ({ external_runtime }: AgentRecord): ExternalRuntimeBinding | null =>
  (external_runtime as ExternalRuntimeBinding | null | undefined) ?? null;

export const agentRuntimeLabel = (runtime: string): string => (runtime === 'codex' ? 'Codex' : 'Claude Code');
