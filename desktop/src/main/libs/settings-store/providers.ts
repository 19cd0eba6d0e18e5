/**
 * The user's own model providers. The service runs the turns, so a change counts once the service has taken it: what it
 * refuses fails the call with its words, and everything stays as it was.
 */
import { formatApiErrorBody } from '../../../shared/api-errors';
import { singleFlight } from '../../../shared/async';
import { newCredential, openProviderFields, readCredentials, readOffered } from '../../../shared/provider-credentials';
import {
  getActivationModel,
  isLLMProvider,
  providerOf,
  withActiveProvider,
  withoutProvider,
  withoutRole,
  withProvider,
  withRole,
} from '../../../shared/provider-rules';
import { reportHandled } from '../../../shared/report-handled';
import type {
  ConnectionTestOptions,
  ConnectionTestResult,
  LlmSettings,
  LlmSettingsView,
  ProviderConfig,
  RoleAssignment,
} from '../../../shared/types';
import { type Fields, isPlainObject, isText } from '../../../shared/values';
import { messageOf } from '../../failure-text';
import { backendCall, backendFetch, backendJson, pathSegment, REPLY_MS } from '../backend-client';
import { apiKeyStatus, forgetApiKey, getApiKey, setApiKey } from './api-keys';
import { changeSettings, getStore, type UserSettings } from './user-settings';

const CREDENTIALS = '/api/user/credentials';
const LLM_SETTINGS = '/api/user/llm-settings';
const timeoutMs = REPLY_MS;

export async function getAll(): Promise<LlmSettingsView> {
  const offered = await fetchOffered();
  const settings = (await getStore()).get();
  return { ...settings, providerApiKeyStatus: await apiKeyStatus(Object.keys(settings.providers)), ...offered };
}

/** What the service itself offers; nothing while it can't be asked. What other devices have changed comes along. */
async function fetchOffered(): Promise<ReturnType<typeof readOffered> & Pick<LlmSettingsView, 'offeredError'>> {
  try {
    return readOffered(await readAnew());
  } catch (error) {
    reportHandled(error);
    console.error('[settings] Failed to fetch platform providers:', error);
    return { ...readOffered({}), offeredError: messageOf(error) };
  }
}

/** The active provider and the roles are sent whole: what another device has chosen meanwhile must be in them. */
const change = (work: (user: UserSettings) => Promise<void>): Promise<void> =>
  changeSettings(async (user) => {
    await takeOver(user);
    await work(user);
  });

/** Without a key the one that is stored stays. */
export const saveProvider = (config: ProviderConfig, apiKey?: string): Promise<void> =>
  change(async (user) => {
    if (apiKey) await saveWithKey(user, config, apiKey);
    else await send(user, 'PATCH', `${CREDENTIALS}/${pathSegment(config.id)}`, openProviderFields(config));
    const before = user.get();
    const after = withProvider(before, config);
    user.set({ ...before, providers: after.providers });
    user.note('providersAtService', [...user.noted('providersAtService'), config.id]);
    // The provider is saved on both sides by now, whatever comes of the choice of models that follows from it.
    if (choiceOf(after) !== choiceOf(before)) await choose(user, after);
  });

async function saveWithKey(user: UserSettings, config: ProviderConfig, apiKey: string): Promise<void> {
  const former = await getApiKey(config.id);
  await setApiKey(config.id, apiKey);
  try {
    await send(user, 'POST', CREDENTIALS, newCredential(config, apiKey));
  } catch (error) {
    if (former) await setApiKey(config.id, former);
    else await forgetApiKey(config.id);
    throw error;
  }
}

export const removeProvider = (id: string): Promise<void> =>
  change(async (user) => {
    const before = user.get();
    const after = withoutProvider(before, id);
    const isChosen = choiceOf(after) !== choiceOf(before);
    if (isChosen) await pushLLMSettingsToBackend(user, after);
    try {
      // Another device may have removed it already.
      await send(user, 'DELETE', `${CREDENTIALS}/${pathSegment(id)}`, undefined, [404]);
    } catch (error) {
      if (isChosen) await pushLLMSettingsToBackend(user, before).catch(reportUndoing);
      throw error;
    }
    user.set(after);
    user.note(
      'providersAtService',
      user.noted('providersAtService').filter((one) => one !== id),
    );
    await forgetApiKeys(user, [id]);
  });

/** Whatever stays in a locked credential store is remembered, and goes later. */
async function forgetApiKeys(user: UserSettings, ids: string[]): Promise<void> {
  const settings = user.get();
  const left: string[] = [];
  user.note('keysToForget', [...user.noted('keysToForget'), ...ids]);
  for (const id of user.noted('keysToForget')) {
    if (!providerOf(settings, id) && !(await forgetApiKey(id))) left.push(id);
  }
  user.note('keysToForget', left);
}

const choiceOf = ({ activeProviderId, roleOverrides }: LlmSettings): string =>
  JSON.stringify([activeProviderId, roleOverrides]);

const reportUndoing = (error: unknown): void => reportHandled(error);

export const setActiveProvider = (id: string): Promise<void> =>
  change((user) => choose(user, withActiveProvider(user.get(), id)));

export const setRoleOverride = (role: string, assignment: RoleAssignment): Promise<void> =>
  change((user) => choose(user, withRole(user.get(), role, assignment)));

export const clearRoleOverride = (role: string): Promise<void> =>
  change((user) => choose(user, withoutRole(user.get(), role)));

async function choose(user: UserSettings, settings: LlmSettings): Promise<void> {
  await pushLLMSettingsToBackend(user, settings);
  user.set(settings);
}

const pushLLMSettingsToBackend = (
  user: UserSettings,
  { activeProviderId, roleOverrides }: LlmSettings,
): Promise<void> =>
  send(user, 'POST', LLM_SETTINGS, { active_provider_id: activeProviderId, role_overrides: roleOverrides });

const send = (
  { authorization }: UserSettings,
  method: 'POST' | 'PATCH' | 'DELETE',
  path: string,
  body?: Fields,
  accept?: number[],
): Promise<void> =>
  backendCall(path, {
    method,
    body,
    accept,
    authorization,
    timeoutMs,
    fallback: ({ status }) => `The service refused the change (${status})`,
  });

/** What stands in the form goes before what is stored, so that a provider can be tested before it is saved. */
export async function testConnection(id: string, options: ConnectionTestOptions = {}): Promise<ConnectionTestResult> {
  const settings = (await getStore()).get();
  const stored = providerOf(settings, id);
  const given = Object.fromEntries(Object.entries(options).filter(([, value]) => value !== undefined && value !== ''));
  const tested = { ...stored, ...given } as Partial<ProviderConfig> & ConnectionTestOptions;
  const { provider, azureEndpoint, apiVersion, verifySsl, platform } = tested;
  const failed = (error: string) => ({ ok: false, error });
  if (!provider) return failed('Provider not found');
  if (!isLLMProvider(provider)) return failed('Test connection is not supported for service credentials yet');
  try {
    const apiKey = tested.apiKey ?? (stored && (await getApiKey(id)));
    if (!apiKey) return failed('No API key stored');
    const model = tested.model ?? getActivationModel(settings, id);
    if (!model && ['azure', 'ollama', 'custom'].includes(provider))
      return failed('Model is required for this provider');
    const body = {
      provider_type: provider,
      api_key: apiKey,
      base_url: tested.baseUrl ?? null,
      model: model ?? null,
      extra_config: { azureEndpoint, apiVersion, verifySsl, platform },
    };
    const reply = await backendFetch(`${CREDENTIALS}/test`, { method: 'POST', body, timeoutMs });
    const result: unknown = await reply.json();
    if (isPlainObject(result) && typeof result.ok === 'boolean') return result as unknown as ConnectionTestResult;
    return failed(formatApiErrorBody(result, 'Network error'));
  } catch (error) {
    reportHandled(error);
    return failed(messageOf(error, 'Network error'));
  }
}

/**
 * Changes go to the service first: what it has listed and lists no more was removed on another device. A list that makes
 * no sense in some place tells nothing about what is missing in it.
 */
function removedElsewhere(before: string[], credentials: unknown): string[] {
  const listed = readCredentials(credentials);
  const isWhole = Array.isArray(credentials) && credentials.length === Object.keys(listed).length;
  return isWhole ? before.filter((id) => !Object.hasOwn(listed, id)) : [];
}

/** Takes over what was set up, changed, chosen and removed on other devices, and gives what the service has said. */
async function takeOver(user: UserSettings): Promise<Fields> {
  const { authorization } = user;
  const [reply, chosen] = await Promise.all([
    backendJson<Fields>(CREDENTIALS, { authorization }),
    backendJson<Fields>(LLM_SETTINGS, { authorization }),
  ]);
  const listed = readCredentials(reply.credentials);
  const before = user.noted('providersAtService');
  const removed = removedElsewhere(before, reply.credentials);
  const settings = removed.reduce(withoutProvider, user.get());
  // Changes go to the service first. Only what an earlier build has saved here alone is not in its list.
  const known = { ...settings, providers: { ...settings.providers, ...listed } };
  const active = isText(chosen.active_provider_id) ? providerOf(known, chosen.active_provider_id) : undefined;
  user.set({
    ...known,
    activeProviderId: active && isLLMProvider(active.provider) ? active.id : settings.activeProviderId,
    roleOverrides: isPlainObject(chosen.role_overrides)
      ? (chosen.role_overrides as LlmSettings['roleOverrides'])
      : settings.roleOverrides,
  });
  await forgetApiKeys(user, removed);
  const left = before.filter((id) => !removed.includes(id));
  user.note('providersAtService', [...left, ...Object.keys(listed)]);
  return reply;
}

const reads = singleFlight<string, Fields>();

/** Several ask at the start. While the service is silent they wait together, not each behind the one before. */
async function readAnew(): Promise<Fields> {
  const { userId } = await getStore();
  return reads(userId, () => changeSettings(takeOver));
}

export async function loadFromBackend(): Promise<void> {
  try {
    await readAnew();
    console.log('[settings] Synced from backend');
  } catch (error) {
    reportHandled(error);
    console.error('[settings] Failed to load from backend:', error);
  }
}
