export {
  createDedicatedThread,
  ensureDedicatedThread,
  ensureDefaultAgentMachineBound,
  getLocalAgentWorkspacePath,
  getLocalAgentWorkspaceTarget,
  resolveConfiguredUserScopeWorkspaceId,
} from './binding';
export {
  bridgeAccounts,
  DESKTOP_BRIDGE_CHANNELS,
  enabledBridgeAccounts,
  syncLocalDesktopBridgeConfigs,
} from './bridge-configs';
export { deleteChannelConfig, logoutChannel, saveChannelConfig, toggleChannel } from './channels';
export { loadEditorTabContent, loadFull } from './editor';
export { listDir, listFiles, openFolder, readFile } from './files';
export {
  getAgentsDir,
  getDefaultWorkspacePath,
  getUserRoot,
  isValidSlug,
  userRootOf,
} from './folders';
export { fetchAgentDocs, fetchAgentDocsBestEffort, writeAgentDoc } from './persona-documents';
export { getAll, isDeleted, readAgent } from './read';
export { ensureLocalAgentFilesReady } from './readiness';
export { mapServerAgent, validateCard, validateConfig } from './records';
export * from './schedule-runs';
export {
  pullFromServer,
  startAgentFileSync,
  stopAgentFileSync,
  syncAgentToServer,
  syncToServer,
} from './sync';
export { createAgent, deleteAgent, updateAgent, updateAgentConfig } from './write';
