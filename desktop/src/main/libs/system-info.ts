/** What this computer is called and what it is: the persistent identity with the current facts of the host. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { homedir, hostname, machine } from 'node:os';
import { dirname, join } from 'node:path';
import {
  isMachineIdentityError,
  type MachineRecord,
  readMachineRecord,
  storeMachineRecord,
} from '../../../../shared/local-agent/system-identity';
import { app } from '../../platform';
import { reportHandled } from '../../shared/report-handled';

/**
 * One flat object serves both as the answer to callers and as the record written back to disk.
 */
export interface SystemInfo extends MachineRecord {
  hostname: string;
  platform: string;
  platform_machine: string;
  home_path: string;
  machine_name: string;
  /** The hardware fields exist on macOS only; those of the model only for a model that the table knows. */
  model_identifier?: string;
  device_chip?: string;
  device_model?: string;
  device_size?: string;
  device_year?: string;
  device_display_name?: string;
}

/**
 * Stays null when the refresh throws, so the next call tries again.
 */
let systemInfo: SystemInfo | null = null;

/** Read, and stored when changed, once a run. Fails only when the machine identity itself cannot be used. */
export function getOrCreateSystemInfo(): SystemInfo {
  systemInfo ??= refreshSystemInfo();
  return systemInfo;
}

export const getMachineId = (): string => getOrCreateSystemInfo().machine_id;
export const getMachineName = (): string => getOrCreateSystemInfo().machine_name;
export const getMachineDisplayName = (): string => getOrCreateSystemInfo().device_display_name || getMachineName();
export const getHomePath = (): string => getOrCreateSystemInfo().home_path || homedir();

/**
 * Spreads the stored record first and the current facts over it, so fields unknown to this code
 * survive and outdated ones are replaced.
 */
function refreshSystemInfo(): SystemInfo {
  const stored = readMachineRecord();
  // Part of the id tells apart machines that share a hostname: "desk" with an id starting "1a2b3c"
  // becomes "desk-1a2b3c".
  const machineName = `${hostname()}-${stored.machine_id.slice(0, 6)}`;
  const info: SystemInfo = {
    ...stored,
    hostname: hostname(),
    platform: process.platform,
    platform_machine: machine(),
    home_path: homedir(),
    machine_name: machineName,
    ...(process.platform === 'darwin' ? collectSafeHardwareInfo(stored, machineName, readSysctl, readMacModels()) : {}),
  };
  // Compares texts, so key order counts. Overwriting a spread key keeps its place, which is why
  // unchanged facts give the same text and spare the write.
  if (JSON.stringify(info) === JSON.stringify(stored)) return info;
  try {
    storeMachineRecord(info);
  } catch (error) {
    reportHandled(error);
    // An identity error must reach the caller. After any other failure the facts still hold for
    // this run, and the next one finds the record outdated and tries to store it again.
    if (isMachineIdentityError(error)) throw error;
    console.warn('Failed to update Kavu device metadata:', error);
  }
  return info;
}

export interface MacModelInfo {
  model: string;
  size?: string;
  year?: string;
}

type HardwareInfo = Pick<
  SystemInfo,
  'model_identifier' | 'device_chip' | 'device_model' | 'device_size' | 'device_year' | 'device_display_name'
>;

/** Asks the system only for what is not stored yet. */
export function collectSafeHardwareInfo(
  stored: Record<string, unknown>,
  machineName: string,
  readHardware: (name: string) => string,
  models: Record<string, MacModelInfo>,
): HardwareInfo {
  // A missing, blank or non-text value becomes an empty string, which lets the fallback to the
  // system take over.
  const known = (field: string): string => (typeof stored[field] === 'string' ? (stored[field] as string).trim() : '');
  const identifier = known('model_identifier') || readHardware('hw.model');
  const chip = known('device_chip') || readHardware('machdep.cpu.brand_string');
  const info: HardwareInfo = {};
  if (identifier) info.model_identifier = identifier;
  if (chip) info.device_chip = chip;
  // Only the table's own keys count; an identifier such as "constructor" would otherwise find an
  // inherited property.
  const model = Object.hasOwn(models, identifier) ? models[identifier] : undefined;
  if (model) {
    info.device_model = model.model;
    if (model.size) info.device_size = model.size;
    if (model.year) info.device_year = model.year;
    // Missing parts leave no stray comma: a "Mac mini" with the year 2023 but no size becomes "Mac
    // mini (2023, desk-1a2b3c)".
    info.device_display_name = `${model.model} (${[model.size, model.year, machineName].filter(Boolean).join(', ')})`;
  }
  return info;
}

/**
 * Blocks for a second at most. A failure gives an empty string, so the field is left out and asked
 * for again on the next run.
 */
function readSysctl(name: string): string {
  try {
    return execFileSync('sysctl', ['-n', name], {
      encoding: 'utf8',
      timeout: 1000,
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch (error) {
    reportHandled(error);
    return '';
  }
}

/**
 * The first folder with a readable JSON object wins. Without one the table is empty, which costs
 * the model fields but not the identity.
 */
function readMacModels(): Record<string, MacModelInfo> {
  for (const folder of [app.resourcesFolder, process.cwd(), dirname(process.cwd()), app.appFolder]) {
    try {
      const table = JSON.parse(readFileSync(join(folder, 'shared/device-models/apple-mac-models.json'), 'utf8'));
      if (table && typeof table === 'object' && !Array.isArray(table)) return table;
    } catch {
      // The table lies in one of these folders only.
    }
  }
  return {};
}
