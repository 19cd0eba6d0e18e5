/*
 * Joins the panel of projects and machines to the app store and to `sendEvent`. The list, its
 * error and the selection come from the store; retry and kill go out as requests. Retry passes an
 * extra `true`, which the regular poll in `WorkspacesPage` leaves out.
 */
import { requestWorkspaceList } from '../../lib/workspace-list';
import { useAppStore } from '../../store/useAppStore';
import type { MainTabProps } from '../layout/main-tab';
import { ProjectsDevicesPanel } from '../sidebar/ProjectsDevicesPanel';

export function WorkspacesList({ sendEvent }: MainTabProps) {
  const workspaces = useAppStore((state) => state.workspaces);
  const error = useAppStore((state) => state.workspaceListError);
  const selectedWorkspaceId = useAppStore((state) => state.selectedWorkspaceId);
  const selectWorkspace = useAppStore((state) => state.selectWorkspace);
  return (
    <ProjectsDevicesPanel
      workspaces={workspaces}
      error={error}
      onRetry={() => requestWorkspaceList(sendEvent, true)}
      onKill={(workspaceId) => sendEvent({ type: 'workspace.kill', payload: { workspaceId } })}
      selectedWorkspaceId={selectedWorkspaceId}
      onSelect={selectWorkspace}
    />
  );
}
