/** Model providers and MCP configuration: not part of this version. */
import type { ServiceRecord } from '../../shared/bridge';
import type {
  ConnectionTestOptions,
  ConnectionTestResult,
  LlmSettingsView,
  McpConfigOptions,
  ProviderConfig,
  RoleAssignment,
} from '../../shared/types';
import { unavailable } from './unavailable';

/**
 * Called by each provider export that can't do its work, whatever that promises: a view, a test
 * result or nothing. What it returns must therefore fit all of those types.
 */
const providers = () => unavailable('Managing model providers');
const mcp = () => unavailable('Managing MCP servers');

/**
 * Keep these functions async: if the call in the body throws, the caller gets a rejected promise
 * instead of an exception at the call itself, so one await or catch handles it.
 */
export const getAll = async (): Promise<LlmSettingsView> => providers();
export const saveProvider = async (_config: ProviderConfig, _apiKey?: string): Promise<void> => providers();
export const removeProvider = async (_id: string): Promise<void> => providers();
export const setActiveProvider = async (_id: string): Promise<void> => providers();
export const setRoleOverride = async (_role: string, _assignment: RoleAssignment): Promise<void> => providers();
export const clearRoleOverride = async (_role: string): Promise<void> => providers();
export const testConnection = async (_id: string, _options?: ConnectionTestOptions): Promise<ConnectionTestResult> =>
  providers();
/** There are no local provider settings to merge into yet. */
export const loadFromBackend = async (): Promise<void> => {};
/**
 * Names, parameters and results match those in settings-store/mcp-config.ts, so a caller compiles
 * against either; the underscores mark arguments that go unused here.
 */
export const getMcpConfig = async (_source: string, _options: McpConfigOptions): Promise<ServiceRecord> => mcp();
export const putMcpConfig = async (
  _source: string,
  _config: ServiceRecord,
  _options: McpConfigOptions,
): Promise<ServiceRecord> => mcp();
export const getEffectiveMcpConfig = async (_threadId: string): Promise<ServiceRecord> => mcp();
export const probeMcpServerMetadata = async (_request: ServiceRecord): Promise<ServiceRecord> => mcp();
