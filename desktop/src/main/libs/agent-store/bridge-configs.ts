/**
 * Messaging accounts that a program on this computer serves: one small file each in the agent's folder tells which of
 * them start by themselves, also while the service is away.
 */
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { reportHandled } from '../../../shared/report-handled';
import { asPlainObject, isPlainObject, isText } from '../../../shared/values';
import { writeFileAtomicallySync } from '../files';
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
  for (const entry of Array.isArray(channels) ? channels.filter(isPlainObject) : []) {
    const [channel, accountId, machineId] = [entry.channel, entry.account_id, entry.machine_id].map((value) =>
      isText(value) ? value.trim() : '',
    ) as [string, string, string];
    // An account that can't name a file has never had one here; the others still count.
    if (!DESKTOP_BRIDGE_CHANNELS.includes(channel) || !accountId || /[/\\\0]/.test(accountId)) continue;
    if (machineId !== getMachineId()) continue;
    wanted.add(`${channel}_${accountId}.json`);
    writeLocalDesktopBridgeConfig(userRoot, slug, channel, accountId, entry.enabled !== false);
  }
  removeFiles(folderOf(userRoot, slug), (name) => !wanted.has(name));
}

function removeFiles(folder: string, isUnwanted: (name: string) => boolean = () => true): void {
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (FILE_NAME.test(name) && isUnwanted(name)) rmSync(join(folder, name));
  }
}

/** The folder of a deleted agent stays on this computer, but its accounts must not be served for ever. */
export async function forgetBridgeAccounts(isDeleted: (slug: string) => boolean): Promise<void> {
  const userRoot = await getUserRoot();
  const agents = agentsDirIn(userRoot);
  for (const slug of existsSync(agents) ? readdirSync(agents) : []) {
    if (isDeleted(slug)) removeFiles(folderOf(userRoot, slug));
  }
}

/** The accounts of a channel that are switched on for any of the user's agents, each once. */
export async function enabledBridgeAccounts(channel: string): Promise<string[]> {
  const userRoot = await getUserRoot();
  const agents = agentsDirIn(userRoot);
  if (!existsSync(agents)) return [];
  const accounts = new Set<string>();
  for (const slug of readdirSync(agents)) {
    const folder = folderOf(userRoot, slug);
    for (const name of existsSync(folder) ? readdirSync(folder) : []) {
      if (FILE_NAME.exec(name)?.[1] !== channel) continue;
      const config = readConfig(join(folder, name));
      const accountId = String(config?.account_id ?? '').trim();
      const isDesktop = (config?.bridge_mode || 'desktop') === 'desktop';
      if (config?.channel === channel && config.enabled === true && isDesktop && accountId) accounts.add(accountId);
    }
  }
  return [...accounts];
}

function readConfig(path: string) {
  try {
    return asPlainObject(JSON.parse(readFileSync(path, 'utf8')));
  } catch (error) {
    reportHandled(error);
    return null;
  }
}
