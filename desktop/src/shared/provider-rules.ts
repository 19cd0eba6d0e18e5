/** Which model providers can be active and take a role, and what a change of one does to the others. */
import type { LlmSettings, ModelRole, ProviderConfig, RoleAssignment } from './types';

export const MODEL_ROLES: readonly ModelRole[] = ['reasoning', 'coding', 'fast'];
/** Keys for services such as web search: kept alike, but no model answers there. */
export const SERVICE_PROVIDER_TYPES = ['tavily', 'brave_search'];
/** These offer no model by themselves. */
export const PROVIDERS_REQUIRING_MODEL = ['azure', 'ollama', 'openrouter', 'custom'];

export const isLLMProvider = (type: string): boolean => !SERVICE_PROVIDER_TYPES.includes(type);

export const providerOf = ({ providers }: LlmSettings, id: string): ProviderConfig | undefined =>
  Object.hasOwn(providers, id) ? providers[id] : undefined;

/** The model that coding is assigned to at this provider. */
function codingModel({ roleOverrides }: LlmSettings, id: string): string | undefined {
  const { coding } = roleOverrides;
  return coding?.providerId === id ? coding.model || undefined : undefined;
}

/** The model that a provider works with when it is active or tested; none for services. */
export function getActivationModel(settings: LlmSettings, id: string): string | undefined {
  const assigned = codingModel(settings, id);
  const provider = providerOf(settings, id);
  if (assigned || !provider || !isLLMProvider(provider.provider)) return assigned;
  return ownModel(provider);
}

const ownModel = (provider?: ProviderConfig): string | undefined => provider?.defaultModel?.trim() || undefined;
const needsModel = ({ provider }: ProviderConfig): boolean => PROVIDERS_REQUIRING_MODEL.includes(provider);
const isEachRoleAssigned = ({ roleOverrides }: LlmSettings): boolean =>
  MODEL_ROLES.every((role) => roleOverrides[role]);

/**
 * The model at which coding stands since a provider that needs one has become active. No screen shows that, so it follows
 * when the provider's own model is changed, and goes when another provider becomes active.
 */
function activatedModel(settings: LlmSettings): string | undefined {
  const active = providerOf(settings, settings.activeProviderId ?? '');
  if (!active || !needsModel(active) || isEachRoleAssigned(settings)) return undefined;
  return codingModel(settings, active.id);
}

const withCodingAt = (settings: LlmSettings, providerId: string, model: string): LlmSettings => ({
  ...settings,
  roleOverrides: { ...settings.roleOverrides, coding: { providerId, model } },
});

/** The first provider that can work by itself becomes the active one. */
export function withProvider(settings: LlmSettings, provider: ProviderConfig): LlmSettings {
  const { id } = provider;
  const model = ownModel(provider);
  const isChanged = model !== ownModel(providerOf(settings, id));
  const follows = isChanged && settings.activeProviderId === id && activatedModel(settings) !== undefined;
  const saved = {
    ...(follows && model ? withCodingAt(settings, id, model) : settings),
    providers: { ...settings.providers, [id]: provider },
  };
  const works =
    isLLMProvider(provider.provider) && (!needsModel(provider) || getActivationModel(saved, id) !== undefined);
  return saved.activeProviderId || !works ? saved : { ...saved, activeProviderId: id };
}

export function withoutProvider(settings: LlmSettings, id: string): LlmSettings {
  const providers = Object.fromEntries(Object.entries(settings.providers).filter(([key]) => key !== id));
  const next = Object.values(providers).find(({ provider }) => isLLMProvider(provider));
  return {
    providers,
    activeProviderId: settings.activeProviderId === id ? (next?.id ?? null) : settings.activeProviderId,
    roleOverrides: Object.fromEntries(
      Object.entries(settings.roleOverrides).filter(([, assignment]) => assignment?.providerId !== id),
    ),
  };
}

export function withActiveProvider(settings: LlmSettings, id: string): LlmSettings {
  const provider = providerOf(settings, id);
  if (!provider) throw new Error(`Provider ${id} not found`);
  if (!isLLMProvider(provider.provider)) throw new Error('Only LLM providers can be set as active');
  const former = settings.activeProviderId ?? '';
  const left = former === id ? undefined : activatedModel(settings);
  const isOver = left !== undefined && left === ownModel(providerOf(settings, former));
  const active = { ...(isOver ? withoutRole(settings, 'coding') : settings), activeProviderId: id };
  if (!needsModel(provider) || isEachRoleAssigned(settings)) return active;
  const model = getActivationModel(settings, id);
  if (!model) throw new Error('This provider requires a model/deployment name before it can be active');
  return withCodingAt(active, id, model);
}

export function withRole(settings: LlmSettings, role: string, assignment: RoleAssignment): LlmSettings {
  const provider = providerOf(settings, assignment.providerId);
  if (provider && !isLLMProvider(provider.provider)) {
    throw new Error('Only LLM providers can be assigned to model roles');
  }
  // Other roles may borrow the model that coding has at the same provider.
  const hasModel = assignment.model || (role !== 'coding' && codingModel(settings, assignment.providerId));
  if (provider && needsModel(provider) && !hasModel) {
    throw new Error('Model is required for this provider');
  }
  return { ...settings, roleOverrides: { ...settings.roleOverrides, [role]: assignment } };
}

export function withoutRole(settings: LlmSettings, role: string): LlmSettings {
  const { [role]: _, ...roleOverrides } = settings.roleOverrides;
  return { ...settings, roleOverrides };
}

/** An earlier scheme of providers left entries behind that nothing can use. */
export function withoutOldScheme(settings: LlmSettings): LlmSettings {
  const isOld = (id: string | null) => id?.startsWith('vesk-') === true;
  if (!Object.keys(settings.providers).some(isOld)) return settings;
  return {
    ...settings,
    providers: Object.fromEntries(Object.entries(settings.providers).filter(([id]) => !isOld(id))),
    activeProviderId: isOld(settings.activeProviderId) ? null : settings.activeProviderId,
  };
}
