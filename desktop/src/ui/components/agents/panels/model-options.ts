/** The models that an agent can work with, as the list in its editor names them. */
import type { AgentConfig, AgentModelSelection, PlatformCatalog, ProviderConfig } from '../../../../shared/types';
import { own } from '../../../../shared/values';
import { isLlmProvider, MODEL_ROLES, PROVIDER_LABELS } from '../../../lib/provider-types';
import type { SelectOption } from '../../shared/SearchSelect';

/**
 * Stands for "no selection". The key of a real selection contains bars, so it can't be mistaken
 * for this value or for `MIXED_MODELS`.
 */
const DEFAULT_MODEL = '__default__';
/**
 * Says that the roles differ. It names no model, so callers must sort it out before
 * `parseModelSelectionKey`, which treats only `DEFAULT_MODEL` specially.
 */
export const MIXED_MODELS = '__mixed__';

/**
 * Joins source, provider, key id and model id, as in "byok|openai|k1|m". A platform selection
 * leaves the third place empty, "platform|openrouter||m", so that the places stay fixed for
 * parsing.
 */
export const modelSelectionKey = (selection?: AgentModelSelection | null): string =>
  selection
    ? [
        selection.source,
        selection.provider,
        selection.source === 'byok' ? (selection.providerId ?? '') : '',
        selection.id,
      ].join('|')
    : DEFAULT_MODEL;

/**
 * The inverse of `modelSelectionKey`. The model id comes last because it alone may contain bars:
 * "platform|openrouter||a|b" gives the id "a|b". A bar in the provider or the key id would shift
 * the places.
 */
export function parseModelSelectionKey(key: string): AgentModelSelection | null {
  if (key === DEFAULT_MODEL) return null;
  const [source, provider = '', providerId = '', ...id] = key.split('|');
  // A source other than "byok" is read as "platform", and an empty key id is left out instead of
  // being stored as an empty string.
  return {
    ...{ provider, id: id.join('|'), source: source === 'byok' ? 'byok' : 'platform' },
    ...(providerId ? { providerId } : {}),
  };
}

/** An agent's model where one answers for everything. */
export function uniformRoleModel(models: AgentConfig['models']): string {
  // Comparing keys rather than objects makes equal selections count as one. Without `models`, each
  // role yields `DEFAULT_MODEL` and so does the result; one role set beside unset ones gives
  // `MIXED_MODELS`.
  const keys = new Set(MODEL_ROLES.map((role) => modelSelectionKey(models?.[role])));
  return keys.size === 1 ? [...keys][0]! : MIXED_MODELS;
}

/**
 * Null stays null, which `uniformRoleModel` reads back as the default. Otherwise the three roles
 * share one object, so it must not be changed in place.
 */
export const modelsForAllRoles = (selection: AgentModelSelection | null): AgentConfig['models'] =>
  selection && { reasoning: selection, coding: selection, fast: selection };

interface ModelSources {
  providers: Readonly<Record<string, ProviderConfig>>;
  /** Types of provider that the platform serves. */
  platformProviders: readonly string[];
  platformCatalog?: PlatformCatalog | null;
  providerModelDefaults: Readonly<Record<string, unknown>>;
}

const YOUR_KEY = ' (Your Key)';
/**
 * Cuts a hyphen and exactly eight digits off the end: "m-12345678" becomes "m", while "m-1234"
 * stays.
 */
const withoutDate = (id: string): string => id.replace(/-\d{8}$/, '');

export function platformDefaultModelName(catalog: PlatformCatalog | null | undefined, role: string): string {
  const id = catalog?.defaults[role];
  // Past this check the catalog is known to exist, which is what the `!` below relies on.
  if (typeof id !== 'string' || !id) return 'Platform default';
  const models = catalog!.groups.flatMap((group) => group.models);
  // The ending is cut from both sides, so a default "m" finds "m-12345678" and the reverse. The
  // first match in catalog order wins; without one the raw id is shown.
  const model = models.find((one) => one.id === id || withoutDate(one.id) === withoutDate(id));
  return model?.name ?? id;
}

/**
 * The order of the result is fixed: the default, the user's own keys, the user's OpenRouter keys,
 * then what the platform serves.
 */
export function listModels(sources: ModelSources): SelectOption[] {
  const { platformProviders, platformCatalog, providerModelDefaults } = sources;
  const groups = platformCatalog?.groups ?? [];
  const typeLabel = (type: string) => own(PROVIDER_LABELS, type) ?? type;
  const defaultsOf = (type: string) => {
    const defaults = own(providerModelDefaults, type);
    const names = Object.values((defaults as Record<string, unknown> | undefined) ?? {});
    // Several entries may name the same model: "m1", "m1" and "" leave just "m1". A type without
    // defaults gives an empty list and thus no options.
    return [...new Set(names.filter((name): name is string => typeof name === 'string' && name !== ''))];
  };
  const ownKeys = Object.values(sources.providers).filter(({ provider, isKavu }) => isLlmProvider(provider) && !isKavu);
  const keysOf = (type: string) => ownKeys.filter(({ provider }) => provider === type);
  const option = (selection: AgentModelSelection, label: string, group: string): SelectOption => ({
    ...{ value: modelSelectionKey(selection), label, group },
  });

  const options: SelectOption[] = [
    {
      value: DEFAULT_MODEL,
      label: `${platformDefaultModelName(platformCatalog, 'reasoning')} (default)`,
      group: 'Default',
    },
  ];
  for (const type of new Set(ownKeys.map(({ provider }) => provider))) {
    // OpenRouter models are taken from the platform catalog instead of the defaults, in the loop
    // further down.
    if (type === 'openrouter') continue;
    const keys = keysOf(type);
    for (const key of keys) {
      // The key is named only where a type has several. Otherwise their groups would carry the
      // same heading.
      const group =
        keys.length > 1 ? `${typeLabel(type)} — ${key.label || key.id}${YOUR_KEY}` : `${typeLabel(type)}${YOUR_KEY}`;
      for (const id of defaultsOf(type)) {
        options.push(option({ provider: type, id, source: 'byok', providerId: key.id }, id, group));
      }
    }
  }
  const routers = keysOf('openrouter');
  for (const key of routers) {
    const mark = routers.length > 1 ? ` (Your Key — ${key.label || key.id})` : YOUR_KEY;
    for (const { label, models } of groups) {
      for (const { id, name } of models) {
        // With the key id in the selection, the same model under two keys gets two different
        // option values.
        const selection = { provider: 'openrouter', id, source: 'byok', providerId: key.id } as const;
        options.push(option(selection, name, label + mark));
      }
    }
  }
  // These selections carry no key id, so their values differ from those of the user's own keys for
  // the same model.
  for (const provider of platformProviders) {
    if (provider === 'openrouter') {
      for (const { label, models } of groups) {
        for (const { id, name } of models) options.push(option({ provider, id, source: 'platform' }, name, label));
      }
    } else {
      for (const id of defaultsOf(provider)) {
        options.push(option({ provider, id, source: 'platform' }, id, typeLabel(provider)));
      }
    }
  }
  return options;
}
