import { useCallback, useEffect } from 'react';
import { THIS_COMPUTER } from '../../lib/format';
import { useAgentsStore } from '../../store/useAgentsStore';
import { usePanelStore } from '../../store/usePanelStore';
import { EmptyState } from '../shared/EmptyState';
import { useLocalMachine } from '../WorkspacePickerPopover/useLocalMachine';
import { FileBrowser } from './FileBrowser';
import { homeRelativePath } from './home-path';

/** The folder of the agent that is chosen in the agents list. */
export function AgentFilesView() {
  const slug = useAgentsStore(({ selectedAgentSlug }) => (selectedAgentSlug === 'new' ? null : selectedAgentSlug));
  const tree = usePanelStore((state) => state.agentFileTree);
  const root = usePanelStore((state) => state.agentFilesRoot);
  const files = usePanelStore((state) => state.agentFileContent);
  const errors = usePanelStore((state) => state.agentDirErrors);
  const isMissing = usePanelStore(
    (state) => !state.agentFileTree && !state.agentDirLoadingKey && !state.agentDirErrors['.'],
  );
  const { home } = useLocalMachine();
  const errorOf = useCallback((folder: string) => errors[folder], [errors]);

  // Also when the listing was cleared under way. After a failure only once the view is shown again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is missing is looked up anew
  useEffect(() => {
    if (slug && !usePanelStore.getState().agentFileTree) void usePanelStore.getState().fetchAgentTree(slug);
  }, [slug, isMissing]);

  if (!slug) return <EmptyState fill title="Select an agent to browse files" />;
  const { fetchAgentFileContent, fetchAgentTree } = usePanelStore.getState();
  return (
    <FileBrowser
      key={slug}
      tree={tree}
      errorOf={errorOf}
      machineName={THIS_COMPUTER}
      rootPath={homeRelativePath(root, home)}
      rootPathTitle={root ?? undefined}
      files={files}
      onSelect={(path) => void fetchAgentFileContent(slug, path)}
      onList={(folder) => void fetchAgentTree(slug, folder)}
    />
  );
}
