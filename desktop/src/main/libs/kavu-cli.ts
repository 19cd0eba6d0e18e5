/**
 * The product's command-line programs, for the user's shells and other agent tools: a small launcher for each, its
 * folder on the user's path, and our messaging server among those that the tools know.
 */
import { execFile } from 'node:child_process';
import { appendFileSync, chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { app } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import { getUserCliBinDir, productScript, SCRIPT_HOST_SWITCH } from './script-host-runtime';
import { getEnhancedEnv } from './tool-environment';

const run = promisify(execFile);

interface BundledCommand {
  name: string;
  /** Where it lies beside the application, and in a checkout. */
  packaged: string;
  development: string;
}

const BUNDLED_CLI_COMMANDS: BundledCommand[] = [
  { name: 'kavu', packaged: 'kavu-cli/dist/index', development: 'cli/dist/index' },
  ...['cli', 'mcp-desktop-server', 'kavu-messaging-mcp'].map((file) => ({
    name: file === 'cli' ? 'remote-client' : file,
    packaged: `remote-client/dist/${file}`,
    development: `remote-client/dist/${file}`,
  })),
];

export const LOCAL_AGENT_MCP_NAME = 'kavu-messaging';
export const PATH_SNIPPET_BEGIN = '# >>> Kavu CLI >>>';
const PATH_SNIPPET_END = '# <<< Kavu CLI <<<';

const PROBE_MS = 5000;
const REGISTRATION_MS = 10_000;

const isWindows = process.platform === 'win32';

const scriptOf = ({ packaged, development }: BundledCommand): string =>
  productScript(app.isPackaged ? packaged : development);

const getCliShimPath = (name: string): string => join(getUserCliBinDir(), isWindows ? `${name}.cmd` : name);

export const resolveBundledKavuCliPath = (): string =>
  app.isPackaged ? join(app.resourcesFolder, 'kavu-cli/bin/kavu') : join(app.appFolder, 'companions/cli/bin/kavu');

export function getBundledKavuCliPath(): string | null {
  const path = resolveBundledKavuCliPath();
  return existsSync(path) ? path : null;
}

/** Text between double quotes of `sh` means itself. */
const quoted = (text: string): string => `"${text.replace(/[\\"$`]/g, '\\$&')}"`;

export function buildShimContent(command: BundledCommand): string {
  const programs = [app.executablePath, scriptOf(command)];
  if (!isWindows) return `#!/bin/sh\n${SCRIPT_HOST_SWITCH}=1 exec ${programs.map(quoted).join(' ')} "$@"\n`;
  const call = programs.map((path) => `"${path.replaceAll('%', '%%')}"`).join(' ');
  const lines = ['@echo off', 'setlocal', `set "${SCRIPT_HOST_SWITCH}=1"`, `${call} %*`, 'exit /b %errorlevel%', ''];
  return lines.join('\r\n');
}

/** Written at each start, so that they lead to the version that runs now. A program that isn't there gets none. */
export async function installBundledCliShims(): Promise<{ shimPaths: string[]; binDir: string }> {
  const binDir = getUserCliBinDir();
  mkdirSync(binDir, { recursive: true });
  const shimPaths: string[] = [];
  for (const command of BUNDLED_CLI_COMMANDS) {
    if (!existsSync(scriptOf(command))) continue;
    const path = getCliShimPath(command.name);
    writeFileSync(path, buildShimContent(command));
    if (!isWindows) chmodSync(path, 0o755);
    shimPaths.push(path);
  }
  if (isWindows) await ensureWindowsUserPath(binDir);
  else ensureUnixShellPath(binDir);
  return { binDir, shimPaths };
}

/** The user's own files: we only ever add to their end, whatever they hold. */
function ensureUnixShellPath(binDir: string): void {
  const shell = process.env.SHELL ?? '';
  const inHome = (name: string) => join(homedir(), name);
  const profiles = [
    ...(shell.includes('zsh') ? [inHome('.zprofile')] : []),
    // Where it is missing, the shell reads ".profile"; a new one would hide that.
    ...(shell.includes('bash') && existsSync(inHome('.bash_profile')) ? [inHome('.bash_profile')] : []),
    inHome('.profile'),
  ];
  const snippet = `${PATH_SNIPPET_BEGIN}\nexport PATH=${quoted(binDir).slice(0, -1)}:$PATH"\n${PATH_SNIPPET_END}\n`;
  for (const profile of profiles) {
    const bytes = existsSync(profile) ? readFileSync(profile) : Buffer.alloc(0);
    if (bytes.includes(PATH_SNIPPET_BEGIN)) continue;
    const isOpenLine = bytes.length > 0 && bytes.at(-1) !== 0x0a;
    appendFileSync(profile, `${isOpenLine ? '\n' : ''}${snippet}`);
  }
}

/** Read and written as it stands in the registry: entries that name other variables go on doing so. */
const WINDOWS_PATH_SCRIPT = `
$ErrorActionPreference = 'Stop'
$key = [Microsoft.Win32.Registry]::CurrentUser.CreateSubKey('Environment')
$old = [string]$key.GetValue('Path', '', 'DoNotExpandEnvironmentNames')
$kind = if ($key.GetValueNames() -contains 'Path') { $key.GetValueKind('Path') } else { 'ExpandString' }
$pieces = @($old -split ';' | Where-Object { $_ })
if ($pieces -notcontains $env:KAVU_CLI_BIN) {
  $key.SetValue('Path', (($pieces + $env:KAVU_CLI_BIN) -join ';'), $kind)
  # Setting any variable this way tells open programs to look again.
  [Environment]::SetEnvironmentVariable('KAVU_CLI_REFRESH', $null, 'User')
}`;

async function ensureWindowsUserPath(binDir: string): Promise<void> {
  await run('powershell.exe', ['-NoProfile', '-Command', WINDOWS_PATH_SCRIPT], {
    env: { ...process.env, KAVU_CLI_BIN: binDir },
    windowsHide: true,
  });
}

/** How each tool is told of a server. */
const registrations = {
  codex: ['mcp', 'add', LOCAL_AGENT_MCP_NAME, '--'],
  claude: ['mcp', 'add', '--scope', 'user', LOCAL_AGENT_MCP_NAME, '--'],
};

/** Gives the tools that did not know our messaging server before. */
export async function installLocalAgentMcpConfigs(shimPath: string): Promise<string[]> {
  const configured: string[] = [];
  for (const [tool, registration] of Object.entries(registrations)) {
    if (!(await commandSucceeds(tool, ['--version']))) continue;
    if (await commandSucceeds(tool, ['mcp', 'get', LOCAL_AGENT_MCP_NAME])) continue;
    await run(tool, [...registration, shimPath], {
      env: getEnhancedEnv(),
      timeout: REGISTRATION_MS,
      windowsHide: true,
    });
    configured.push(tool);
  }
  return configured;
}

async function commandSucceeds(tool: string, args: string[]): Promise<boolean> {
  try {
    await run(tool, args, { env: getEnhancedEnv(), timeout: PROBE_MS, windowsHide: true });
    return true;
  } catch (error) {
    // Most people have none of these tools.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') reportHandled(error);
    return false;
  }
}
