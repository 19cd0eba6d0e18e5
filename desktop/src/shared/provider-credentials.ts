/** The user's model providers as the service holds and gives them. */
import type { LlmSettingsView, PlatformCatalog, PlatformModel, ProviderConfig } from './types';
import { asPlainObject, type Fields, isPlainObject, isText, recordsOf } from './values';

/** What a provider is saved with, apart from its key. */
export const openProviderFields = ({ id, provider, baseUrl, ...extra_config }: ProviderConfig) => ({
  base_url: baseUrl || null,
  extra_config,
});

/**
 * The id and type go in fields of their own, so openProviderFields leaves them out of
 * extra_config.
 */
export const newCredential = (config: ProviderConfig, api_key: string) => ({
  provider_id: config.id,
  provider_type: config.provider,
  api_key,
  ...openProviderFields(config),
});

/**
 * Rebuilds the configs under their provider ids. When an id occurs twice, the later entry wins.
 */
export function readCredentials(credentials: unknown): Record<string, ProviderConfig> {
  return Object.fromEntries(
    recordsOf(credentials).flatMap(({ provider_id: id, provider_type: provider, base_url, extra_config }) => {
      // An empty list makes flatMap drop this entry and keep the others.
      if (!isText(id) || !id || !isText(provider)) return [];
      const extra = asPlainObject(extra_config) ?? {};
      // The extra fields are spread first so that they can't override the entry's own id and type.
      // An empty or null base_url adds no baseUrl.
      return [[id, { ...extra, id, provider, ...(isText(base_url) && base_url ? { baseUrl: base_url } : {}) }]];
    }),
  );
}

/** What the service itself offers beside the user's own providers. */
export function readOffered(
  reply: Fields,
): Pick<LlmSettingsView, 'platformProviders' | 'platformCatalog' | 'providerModelDefaults'> {
  const { platform_providers, platform_catalog, provider_model_defaults } = reply;
  const platformCatalog = readCatalog(platform_catalog);
  return {
    platformProviders: Array.isArray(platform_providers) ? platform_providers.filter(isText) : [],
    ...(platformCatalog ? { platformCatalog } : {}),
    providerModelDefaults: asPlainObject(provider_model_defaults) ?? {},
  };
}

/**
 * Without a list of groups there is no catalog at all; lesser gaps are filled, such as an empty
 * label for a group that has none.
 */
function readCatalog(catalog: unknown): PlatformCatalog | undefined {
  if (!isPlainObject(catalog) || !Array.isArray(catalog.groups)) return undefined;
  const groups = catalog.groups.filter(isPlainObject).map(({ label, models }) => ({
    label: isText(label) ? label : '',
    models: recordsOf(models).flatMap(readModel),
  }));
  return { ...catalog, groups, defaults: asPlainObject(catalog.defaults) ?? {} };
}

/**
 * Gives a list of one or none, so that flatMap leaves out models without an id.
 */
function readModel({ id, name, pricing }: Fields): PlatformModel[] {
  if (!isText(id) || !id) return [];
  const { prompt, completion } = asPlainObject(pricing) ?? {};
  // Pricing needs both parts as text: a prompt price alone gives a model without pricing.
  const price = isText(prompt) && isText(completion) ? { pricing: { prompt, completion } } : {};
  return [{ id, name: isText(name) && name ? name : id, ...price }];
}
