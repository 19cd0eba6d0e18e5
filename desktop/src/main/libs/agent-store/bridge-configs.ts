/**
 * Messaging accounts that a program on this computer serves: one small file each in the agent's folder tells which of
 * them start by themselves, also while the service is away.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, isText, recordsOf } from '../../../shared/values';
import { readTextFileSync, writeFileAtomicallySync } from '../files';
import { getMachineId } from '../system-info';
import { agentDirIn, agentsDirIn, getUserRoot } from './folders';
import { backendFetch, bodyRecord } from './request';

export const DESKTOP_BRIDGE_CHANNELS = ['whatsapp', 'wechat'];

const FILE_NAME = /^(whatsapp|wechat)_(.+)\.json$/;

const folderOf = (userRoot: string, slug: string): string => join(agentDirIn(userRoot, slug), 'channels', 'configs');

function fileOf(userRoot: string, slug: string, channel: string, accountId: string): string {
  if (!accountId || /[/\\\0]/.test(accountId)) throw new Error(`Invalid account id: ${accountId}`);
  return join(folderOf(userRoot, slug), `${channel}_${accountId}.json`);
}

/** Other channels need no program here, and no file. */
export function writeLocalDesktopBridgeConfig(
  userRoot: string,
  slug: string,
  channel: string,
  accountId: string,
  enabled: boolean,
): void {
  if (!DESKTOP_BRIDGE_CHANNELS.includes(channel)) return;
  const config = { channel, account_id: accountId, enabled, bridge_mode: 'desktop', agent_slug: slug };
  writeFileAtomicallySync(fileOf(userRoot, slug, channel, accountId), `${JSON.stringify(config, null, 2)}\n`);
}

export function removeLocalDesktopBridgeConfig(
  userRoot: string,
  slug: string,
  channel: string,
  accountId: string,
): void {
  if (DESKTOP_BRIDGE_CHANNELS.includes(channel)) rmSync(fileOf(userRoot, slug, channel, accountId), { force: true });
}

/** Leaves a file for exactly those accounts that the service binds to this computer. */
export async function syncLocalDesktopBridgeConfigs(agentSlug: string): Promise<void> {
  const slug = agentSlug.trim();
  if (!slug) return;
  const userRoot = await getUserRoot();
  const reply = await backendFetch(`/api/channels?agent_slug=${encodeURIComponent(slug)}`);
  if (!reply.ok) throw new Error(`Failed to load channel configs for ${slug} (${reply.status})`);
  const channels = (await bodyRecord(reply))?.channels;
  const wanted = new Set<string>();
  for (const entry of recordsOf(channels)) {
    const [channel, accountId, machineId] = [entry.channel, entry.account_id, entry.machine_id].map((value) =>
      isText(value) ? value.trim() : '',
    ) as [string, string, string];
    // An account that can't name a file has never had one here; the others still count.
    if (!DESKTOP_BRIDGE_CHANNELS.includes(channel) || !accountId || /[/\\\0]/.test(accountId)) continue;
    if (machineId !== getMachineId()) continue;
    wanted.add(`${channel}_${accountId}.json`);
    writeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId, entry.enabled !== false);
  }
  const folder = folderOf(userRoot, slug);
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (FILE_NAME.test(name) && !wanted.has(name)) rmSync(join(folder, name));
  }
}

interface BridgeAccount {
  slug: string;
  channel: string;
  accountId: string;
  isEnabled: boolean;
  file: string;
}

/** What the user's agents have on this computer, deleted ones included. */
export function bridgeAccounts(userRoot: string): BridgeAccount[] {
  const agents = agentsDirIn(userRoot);
  return (existsSync(agents) ? readdirSync(agents) : []).flatMap((slug) => {
    const folder = folderOf(userRoot, slug);
    return (existsSync(folder) ? readdirSync(folder) : []).flatMap((name) => {
      const channel = FILE_NAME.exec(name)?.[1];
      const file = join(folder, name);
      const config = channel && readConfig(file);
      const accountId = config ? String(config.account_id ?? '').trim() : '';
      if (!config || config.channel !== channel || !accountId) return [];
      const isEnabled = config.enabled === true && (config.bridge_mode || 'desktop') === 'desktop';
      return [{ slug, channel, accountId, isEnabled, file }];
    });
  });
}

/** The accounts of a channel that are switched on for any of the user's agents, each once. */
export async function enabledBridgeAccounts(channel: string): Promise<string[]> {
  const accounts = bridgeAccounts(await getUserRoot());
  const enabled = accounts.filter((account) => account.channel === channel && account.isEnabled);
  return [...new Set(enabled.map(({ accountId }) => accountId))];
}

function readConfig(path: string) {
  try {
    return asPlainObject(JSON.parse(readTextFileSync(path)));
  } catch (error) {
    reportHandled(error);
    return null;
  }
}
