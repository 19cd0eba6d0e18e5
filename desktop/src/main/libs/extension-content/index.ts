export { AGENT_SCOPES, hooksOf, pluginsOf, rulesOf, scopeStatusOf, skillsOf } from './entries';
export { agentReads, extensionRead, partlyRead, type ScopeWorkspaceIds } from './requests';
export { agentScopeWorkspaceIdOf, resolveConfiguredUserRootWorkspaceId } from './scope-workspaces';
export { getSessionPanelContent } from './session-panel';
export { getUserContentTab } from './user-content';
export { getWorkspaceContentTab } from './workspace-content';
