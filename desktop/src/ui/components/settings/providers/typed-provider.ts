import type { ProviderConfig } from '../../../../shared/types';
import { isSearchProvider, PROVIDERS_REQUIRING_MODEL } from '../../../lib/provider-types';

export type ProviderTextField = 'label' | 'baseUrl' | 'defaultModel' | 'azureEndpoint' | 'apiVersion';
export type TypedProvider = Partial<ProviderConfig> & { provider: string };

/** The fields that a kind of provider has, apart from its key. */
export const providerFields = (provider: string): ProviderTextField[] => [
  'label',
  ...(isSearchProvider(provider) ? [] : (['baseUrl'] as const)),
  ...(PROVIDERS_REQUIRING_MODEL.includes(provider) ? (['defaultModel'] as const) : []),
  ...(provider === 'azure' ? (['azureEndpoint', 'apiVersion'] as const) : []),
];

/** What is saved of a form: what it shows, over all else that is stored. What was typed for another kind stays behind. */
export function providerConfig(
  typed: TypedProvider,
  stored: ProviderConfig | undefined,
  newId: string,
): ProviderConfig {
  const { provider } = typed;
  const values = providerFields(provider).map((field) => [field, typed[field]?.trim() || undefined]);
  return { verifySsl: true, id: newId, ...stored, provider, ...Object.fromEntries(values) };
}
