/*
 * Answers the page's settings requests, most of them from the settings store; the user's
 * configuration goes through the back end client instead. Where the page leaves out a patch or
 * options, an empty object takes their place. Both connection tests end in the same function, but
 * the plain one passes on the provider id alone, whatever else the page sends.
 */
import { getUserConfig, updateUserConfig } from '../libs/backend-client';
import * as settings from '../libs/settings-store';
import { register } from './register';

export function registerSettingsChannels(): void {
  register({
    'settings:getAll': settings.getAll,
    'settings:saveProvider': settings.saveProvider,
    'settings:removeProvider': settings.removeProvider,
    'settings:setActiveProvider': settings.setActiveProvider,
    'settings:setRoleOverride': settings.setRoleOverride,
    'settings:clearRoleOverride': settings.clearRoleOverride,
    'settings:testConnection': (providerId) => settings.testConnection(providerId),
    'settings:testConnectionWithOptions': settings.testConnection,
    'settings:syncFromBackend': settings.loadFromBackend,
    'settings:getUserConfig': getUserConfig,
    'settings:updateUserConfig': (patch) => updateUserConfig(patch ?? {}),
    'settings:getMcpConfig': (source, options) => settings.getMcpConfig(source, options || {}),
    'settings:putMcpConfig': (source, config, options) => settings.putMcpConfig(source, config, options || {}),
    'settings:getEffectiveMcpConfig': settings.getEffectiveMcpConfig,
    'settings:probeMcpServerMetadata': settings.probeMcpServerMetadata,
  });
}
