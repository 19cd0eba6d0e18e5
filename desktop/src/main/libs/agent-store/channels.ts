/** The messaging accounts through which people reach an agent. */
import { normalizeStringList } from '../../../shared/agent-config';
import { assertOk } from '../../../shared/api-errors';
import { reportHandled } from '../../../shared/report-handled';
import type { ChannelConfig, ChannelConfigUpdate } from '../../../shared/types';
import { type Fields, isPlainObject, isText } from '../../../shared/values';
import { pathSegment } from '../backend-client';
import { getMachineId } from '../system-info';
import { removeLocalDesktopBridgeConfig, writeLocalDesktopBridgeConfig } from './bridge-configs';
import { getUserRoot } from './folders';
import { backendFetch, bodyRecord } from './request';

/**
 * Reads and changes an agent's messaging accounts through the service's `/api/channels` routes.
 * Each change asks the service first and touches the local bridge file only afterwards, so a
 * request that throws leaves that file as it was. The user's folder is looked up before the first
 * request, so a missing user stops the change before the service hears of it. Reading turns raw
 * records into one shape for all channels, and saving turns that shape back into the field names
 * each channel uses.
 */
const OPTIONAL_TEXTS = [
  'app_token',
  'phone_number',
  'connected_jid',
  'connected_identity',
  'wechat_id',
  'app_id',
  'encrypt_key',
  'verification_token',
] as const;

/** Never fails: an agent without a list is shown without accounts. */
export async function fetchChannels(slug: string): Promise<ChannelConfig[]> {
  try {
    const reply = await backendFetch(`/api/channels?agent_slug=${encodeURIComponent(slug)}`);
    // A refused reply gives an empty list without a log entry; only a thrown error reaches the
    // catch below.
    const channels = reply.ok ? (await bodyRecord(reply))?.channels : [];
    return Array.isArray(channels) ? channels.filter(isPlainObject).map(toChannelConfig) : [];
  } catch (error) {
    reportHandled(error);
    console.error(`[agents] Failed to fetch channels for ${slug}:`, error);
    return [];
  }
}

/**
 * Discord's `guild_` names are folded into the `group_` ones: a record with only `guild_policy:
 * 'x'` comes out as `group_policy: 'x'`, and one with neither as 'open'. A `group_allowlist` that
 * is an empty array still counts as present, so `guild_allowlist` is not looked at then.
 */
function toChannelConfig(raw: Fields): ChannelConfig {
  const text = (value: unknown, fallback = '') => (isText(value) && value ? value : fallback);
  // Blank or non-text values leave their key out altogether instead of setting it to ''.
  const known = OPTIONAL_TEXTS.flatMap((name) => (text(raw[name]) ? [[name, raw[name]]] : []));
  return {
    channel: text(raw.channel),
    account_id: text(raw.account_id, 'default'),
    enabled: raw.enabled !== false,
    has_token: raw.has_token === true,
    share_public_handle: raw.share_public_handle === true,
    ...Object.fromEntries(known),
    dm_policy: text(raw.dm_policy, 'open'),
    group_policy: text(raw.group_policy) || text(raw.guild_policy, 'open'),
    require_mention: raw.require_mention !== false,
    dm_allowlist: normalizeStringList(raw.dm_allowlist),
    group_allowlist: normalizeStringList(raw.group_allowlist || raw.guild_allowlist),
    channel_allowlist: normalizeStringList(raw.channel_allowlist),
  };
}

export async function saveChannelConfig(
  slug: string,
  channel: string,
  accountId: string,
  config: ChannelConfigUpdate,
): Promise<void> {
  const userRoot = await getUserRoot();
  const account = { account_id: accountId, agent_slug: slug };
  const credentials = credentialsOf(channel, config);
  // Credentials go before policies. If the policies request then fails, the service has already
  // taken the credentials, while the local file is still unwritten.
  if (credentials) await change(channel, 'configure', 'Configure failed', { ...credentials, ...account });
  await change(channel, 'policies', 'Policy save failed', { ...account, ...policiesOf(channel, config) });
  // A save that doesn't mention `enabled` writes the account as switched on.
  writeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId, config.enabled !== false);
}

/** What lets the service into the account, as each channel has it; nothing when the save doesn't touch it. */
function credentialsOf(channel: string, config: ChannelConfigUpdate): Fields | null {
  const { bot_token, app_token, app_id, app_secret, encrypt_key = '', verification_token = '' } = config;
  if (channel === 'slack' && bot_token && app_token) return { bot_token, app_token };
  // Unlike the token channels, this one returns a record on every save, so 'configure' is sent
  // each time, with '' for missing texts. `machine_id` binds the account to this computer, which
  // `syncLocalDesktopBridgeConfigs` compares before it keeps a file.
  if (channel === 'whatsapp') {
    const { phone_number = '', connected_jid = '', connected_identity = '', share_public_handle = false } = config;
    return { phone_number, connected_jid, connected_identity, share_public_handle, machine_id: getMachineId() };
  }
  if (channel === 'wechat') return { wechat_id: config.wechat_id ?? '', machine_id: getMachineId() };
  if (channel === 'feishu' && app_id && app_secret) return { app_id, app_secret, encrypt_key, verification_token };
  // Also reached by slack or feishu when half of their pair is missing: slack with only
  // `bot_token` sends that token alone. Null makes the save skip 'configure'.
  return bot_token ? { bot_token } : null;
}

function policiesOf(channel: string, config: ChannelConfigUpdate): Fields {
  const { group_policy, require_mention, dm_allowlist, group_allowlist, channel_allowlist } = config;
  const isDiscord = channel === 'discord';
  // JSON.stringify drops undefined fields, so a setting that isn't given, or a blank policy, is
  // not sent at all. An empty allowlist is sent as [].
  return {
    dm_policy: config.dm_policy || undefined,
    [isDiscord ? 'guild_policy' : 'group_policy']: group_policy || undefined,
    require_mention,
    dm_allowlist,
    [isDiscord ? 'guild_allowlist' : 'group_allowlist']: group_allowlist,
    ...(isDiscord || channel === 'slack' ? { channel_allowlist } : {}),
  };
}

export async function logoutChannel(slug: string, channel: string, accountId: string): Promise<void> {
  const userRoot = await getUserRoot();
  // The account travels in the query here, so the POST has no body.
  await change(channel, `logout?${accountQuery(slug, accountId)}`, 'Logout failed');
  removeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId);
}

export async function toggleChannel(slug: string, channel: string, accountId: string, enabled: boolean): Promise<void> {
  const userRoot = await getUserRoot();
  await change(channel, 'toggle', 'Toggle failed', { enabled, account_id: accountId, agent_slug: slug });
  writeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId, enabled);
}

export async function deleteChannelConfig(slug: string, channel: string, accountId: string): Promise<void> {
  const userRoot = await getUserRoot();
  const path = `/api/channels/${pathSegment(channel)}?${accountQuery(slug, accountId)}`;
  const reply = await backendFetch(path, { method: 'DELETE' });
  await assertOk(reply, `Delete channel failed: ${reply.status}`);
  removeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId);
}

/**
 * Both values are encoded because they sit in a query: an account 'a&b' becomes 'a%26b' and can't
 * start a new parameter.
 */
const accountQuery = (slug: string, accountId: string): string =>
  `account_id=${encodeURIComponent(accountId)}&agent_slug=${encodeURIComponent(slug)}`;

/**
 * `action` goes into the path as it stands, which lets logout append its query; only `channel` is
 * escaped.
 */
async function change(channel: string, action: string, failure: string, body?: Fields): Promise<void> {
  const path = `/api/channels/${pathSegment(channel)}/${action}`;
  const reply = await backendFetch(path, { method: 'POST', body: body && JSON.stringify(body) });
  await assertOk(reply, `${failure}: ${reply.status}`);
}
