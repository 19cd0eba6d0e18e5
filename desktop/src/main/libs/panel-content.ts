/** Extension content for the side panel: not part of this version. */
import type { ServiceRecord } from '../../shared/bridge';
import type { SessionPanelContent, UserContentTabContent } from '../../shared/types';
import { unavailable } from './unavailable';

const extensions = () => unavailable('Showing extensions');
const workspaceFiles = () => unavailable('Browsing workspace files');

export const getSessionPanelContent = async (
  _threadId: string,
  _agentSlug: string,
  _workspaceId: string,
  _tab: string,
): Promise<SessionPanelContent | undefined> => extensions();
export const getUserContentTab = async (_tab: string): Promise<UserContentTabContent | undefined> => extensions();
export const listWorkspaceFiles = async (_workspaceId: string, _path: string): Promise<ServiceRecord> =>
  workspaceFiles();
export const getWorkspaceContentTab = async (_workspaceId: string, _tab: string): Promise<ServiceRecord> =>
  extensions();
export const readWorkspaceFile = async (_workspaceId: string, _filePath: string): Promise<ServiceRecord> =>
  workspaceFiles();
