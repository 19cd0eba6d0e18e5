import { useCallback } from 'react';
import { requestWorkspaceList } from '../../lib/workspace-list';
import type { MainTabProps } from '../layout/main-tab';
import { useVisiblePoll } from '../sidebar/useVisiblePoll';
import { WorkspaceConfigPanel } from './WorkspaceConfigPanel';

export const WORKSPACE_LIST_POLL_MS = 10_000;

/** Beside the list of projects and machines, which is kept up to date as long as somebody can see it. */
export function WorkspacesPage({ connected, sendEvent }: MainTabProps) {
  const refresh = useCallback(() => requestWorkspaceList(sendEvent), [sendEvent]);
  useVisiblePoll(refresh, WORKSPACE_LIST_POLL_MS, connected);
  return <WorkspaceConfigPanel />;
}
