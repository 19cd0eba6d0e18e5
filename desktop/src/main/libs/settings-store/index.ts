export { getEffectiveMcpConfig, getMcpConfig, probeMcpServerMetadata, putMcpConfig } from './mcp-config';
export {
  clearRoleOverride,
  getAll,
  loadFromBackend,
  removeProvider,
  saveProvider,
  setActiveProvider,
  setRoleOverride,
  testConnection,
} from './providers';
