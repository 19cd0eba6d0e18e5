/*
 * Answers the page's requests about sessions, workspaces and terminals, for the most part by
 * passing the arguments on to the module that does the work. Terminals are driven through the back
 * end client. Only the recent folders are worked out here, from the session store.
 */
import { terminalCreate, terminalDestroy, terminalResize, terminalWrite } from '../libs/backend-client';
import { getSessionPanelContent, getUserContentTab, getWorkspaceContentTab } from '../libs/extension-content';
import { generateSessionTitle } from '../libs/new-session-title';
import { getSessionStore } from '../libs/session-hub';
import { getMachineId } from '../libs/system-info';
import { listWorkspaceFiles, readWorkspaceFile } from '../libs/workspace-files';
import { register } from './register';

export function registerSessionChannels(): void {
  register({
    'generate-session-title': generateSessionTitle,
    'get-recent-cwds': getRecentCwds,
    'workspace:listFiles': listWorkspaceFiles,
    'workspace:getContentTab': getWorkspaceContentTab,
    'workspace:readFile': readWorkspaceFile,
    'session:getPanelContent': getSessionPanelContent,
    'settings:getUserContentTab': getUserContentTab,
    // The terminal begins in the service's own size.
    'pty:create': (threadId, workspace, cwd) => terminalCreate(threadId, workspace, cwd),
    'pty:write': terminalWrite,
    'pty:resize': terminalResize,
    'pty:destroy': terminalDestroy,
  });
}

async function getRecentCwds(limit?: number): Promise<string[]> {
  const store = await getSessionStore();
  // A missing limit or 0 gives 8, and other numbers are held between 1 and 20: 50 becomes 20, -4
  // becomes 1.
  return store.listRecentCwds(limit ? Math.min(Math.max(limit, 1), 20) : 8, getMachineId());
}
