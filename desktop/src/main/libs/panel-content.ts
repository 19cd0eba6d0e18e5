/** Extension content for the side panel: not part of this version. */
import type { ServiceRecord } from '../../shared/bridge';
import type { SessionPanelContent, UserContentTabContent } from '../../shared/types';
import { unavailable } from './unavailable';

/**
 * Wrapped in a function so that `unavailable` is called anew for each request, not once when the
 * module loads.
 */
const extensions = () => unavailable('Showing extensions');

export const getSessionPanelContent = async (
  _threadId: string,
  _agentSlug: string,
  _workspaceId: string,
  _tab: string,
): Promise<SessionPanelContent | undefined> => extensions();
/**
 * The tab is ignored, as are the arguments of the other two getters: every request gets the same
 * outcome.
 */
export const getUserContentTab = async (_tab: string): Promise<UserContentTabContent | undefined> => extensions();
export const getWorkspaceContentTab = async (_workspaceId: string, _tab: string): Promise<ServiceRecord> =>
  extensions();
