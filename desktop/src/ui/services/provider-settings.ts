/** The user's model providers: kept by the back end, or by the service alone where the page runs without the desktop. */
import type { DesktopBridge } from '../../shared/bridge';
import { newCredential, openProviderFields, readCredentials, readOffered } from '../../shared/provider-credentials';
import { withActiveProvider, withoutRole, withProvider, withRole } from '../../shared/provider-rules';
import type { LlmSettings, LlmSettingsView } from '../../shared/types';
import { asPlainObject, type Fields, recordsOf, stringOrNull } from '../../shared/values';
import { apiJson, jsonRequest } from './api-client';
import { desktopBridge } from './desktop-bridge';

/**
 * Picked from the bridge's own type, so the web variant has to keep the same signatures as the
 * desktop.
 */
type ProviderSettings = Pick<
  DesktopBridge['settings'],
  | 'getAll'
  | 'saveProvider'
  | 'removeProvider'
  | 'setActiveProvider'
  | 'setRoleOverride'
  | 'clearRoleOverride'
  | 'testConnection'
>;

const CREDENTIALS = '/api/user/credentials';
const LLM_SETTINGS = '/api/user/llm-settings';

/** `current` gives the settings that are shown: without the back end they decide what a change makes of them. */
export const providerSettings = (current: () => LlmSettings): ProviderSettings =>
  desktopBridge()?.settings ?? webSettings(current);

/**
 * Providers and their keys are kept under one path, the active provider and the roles under
 * another. A change to the choice is worked out from current() and then sent whole.
 */
function webSettings(current: () => LlmSettings): ProviderSettings {
  // Both fields go out together, so changing one role also sends the active provider as the page
  // has it.
  const choose = ({ activeProviderId, roleOverrides }: LlmSettings): Promise<void> =>
    apiJson(LLM_SETTINGS, jsonRequest('POST', { active_provider_id: activeProviderId, role_overrides: roleOverrides }));
  const credentialPath = (id: string) => `${CREDENTIALS}/${encodeURIComponent(id)}`;
  return {
    getAll: async () => {
      // The two reads run side by side, and if either fails, getAll rejects instead of giving half
      // the settings.
      const [known, chosen] = await Promise.all([apiJson<Fields>(CREDENTIALS), apiJson<Fields>(LLM_SETTINGS)]);
      return {
        providers: readCredentials(known.credentials),
        providerApiKeyStatus: readKeyStatus(known.credentials),
        ...readOffered(known),
        activeProviderId: stringOrNull(chosen.active_provider_id),
        roleOverrides: (asPlainObject(chosen.role_overrides) ?? {}) as LlmSettingsView['roleOverrides'],
      };
    },
    saveProvider: async (config, apiKey) => {
      // An empty or missing key means that only the open fields are patched; a key posts a
      // credential.
      await (apiKey
        ? apiJson(CREDENTIALS, jsonRequest('POST', newCredential(config, apiKey)))
        : apiJson(credentialPath(config.id), jsonRequest('PATCH', openProviderFields(config))));
      // Reached only once the credential is stored. current() is read after that wait, so a choice
      // made meanwhile is kept.
      await choose(withProvider(current(), config));
    },
    removeProvider: (id) => apiJson(credentialPath(id), { method: 'DELETE' }),
    setActiveProvider: async (id) => choose(withActiveProvider(current(), id)),
    setRoleOverride: async (role, assignment) => choose(withRole(current(), role, assignment)),
    clearRoleOverride: async (role) => choose(withoutRole(current(), role)),
    // Resolves with a failure instead of rejecting, and sends no request.
    testConnection: async () => ({ ok: false, error: 'Test connection not available in web mode' }),
  };
}

/**
 * Only a literal true counts as a key: a record with provider_id 7 and hasApiKey 1 gives { "7":
 * false }.
 */
const readKeyStatus = (credentials: unknown): Record<string, boolean> =>
  Object.fromEntries(
    recordsOf(credentials).map(({ provider_id, hasApiKey }) => [String(provider_id), hasApiKey === true]),
  );
