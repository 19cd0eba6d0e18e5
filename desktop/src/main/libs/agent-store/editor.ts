/** The editor's content of an agent (channels, schedules, extensions): not part of this version. */
import type { AgentEditorTabContent, AgentFullData, ChannelConfig } from '../../../shared/types';
import { unavailable } from '../unavailable';

const editor = () => unavailable('Editing agents');
const channels = () => unavailable('Managing messaging channels');

export const loadFull = async (_slug: string): Promise<AgentFullData> => editor();
export const loadEditorTabContent = async (_slug: string, _tab: string): Promise<AgentEditorTabContent | undefined> =>
  editor();
export const saveChannelConfig = async (
  _slug: string,
  _channel: string,
  _accountId: string,
  _config: ChannelConfig,
): Promise<void> => channels();
export const logoutChannel = async (_slug: string, _channel: string, _accountId: string): Promise<void> => channels();
export const toggleChannel = async (
  _slug: string,
  _channel: string,
  _accountId: string,
  _enabled: boolean,
): Promise<void> => channels();
export const deleteChannelConfig = async (_slug: string, _channel: string, _accountId: string): Promise<void> =>
  channels();
/** No bridge runs in this version, so no local configuration is kept for one. */
export const syncLocalDesktopBridgeConfigs = async (_slug: string): Promise<void> => {};
