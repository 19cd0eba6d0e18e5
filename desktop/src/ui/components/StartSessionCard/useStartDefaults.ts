/**
 * What a new session most likely needs, so that writing one line is enough: the agent that was spoken to last, in the
 * folder where the user worked with it. A choice of the user's own is never changed.
 */
import { useEffect, useRef } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAgentsStore } from '../../store/useAgentsStore';
import { type SessionState, useAppStore } from '../../store/useAppStore';
import type { Folder } from './start-targets';

interface StartDefaults {
  agentSlug: string;
  cwd: string;
  /** Those of this computer; nothing while they aren't known or another computer is chosen. */
  localFolders: Folder[] | null;
  onAgentSlugChange: (slug: string) => void;
  onStartTargetChange: (path: string, workspaceId: string | null) => void;
}

export function useStartDefaults(input: StartDefaults): void {
  const { agentSlug, localFolders, onAgentSlugChange } = input;
  const agents = useAgentsStore((state) => state.agents);
  const isAgentKnown = agents.some(({ slug }) => slug === agentSlug);
  const latest = useRef(input);
  latest.current = input;
  const suggested = useRef('');

  useEffect(() => {
    if (isAgentKnown || agents.length === 0) return;
    const known = new Set(agents.map(({ slug }) => slug));
    const last = newestFirst().find((session) => known.has(session.agentSlug ?? ''));
    onAgentSlugChange(last?.agentSlug ?? agents[0]!.slug);
  }, [isAgentKnown, agents, onAgentSlugChange]);

  const canSuggest = isAgentKnown && localFolders !== null;
  useEffect(() => {
    if (!canSuggest) return;
    let isCurrent = true;
    const isOpen = () => isCurrent && ['', suggested.current].includes(latest.current.cwd);
    if (!isOpen()) return;
    void suggestFolder(agentSlug, latest.current.localFolders ?? []).then((folder) => {
      if (!folder || !isOpen()) return;
      suggested.current = folder.path;
      latest.current.onStartTargetChange(folder.path, folder.workspaceId);
    });
    return () => {
      isCurrent = false;
    };
  }, [canSuggest, agentSlug]);
}

const newestFirst = (): SessionState[] =>
  Object.values(useAppStore.getState().sessions).sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0));

async function suggestFolder(agentSlug: string, folders: Folder[]): Promise<Folder | undefined> {
  for (const session of newestFirst()) {
    const folder = session.agentSlug === agentSlug && folders.find(({ path }) => path === session.cwd);
    if (folder) return folder;
  }
  try {
    const path = await desktopBridge()?.agents?.defaultWorkspacePath?.(agentSlug);
    if (path) return { path, workspaceId: folders.find((folder) => folder.path === path)?.workspaceId ?? null };
  } catch (error) {
    reportHandled(error);
  }
  return folders[0];
}
