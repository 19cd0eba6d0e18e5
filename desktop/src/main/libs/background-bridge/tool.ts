/** One call of the command-line tool, which manages the background bridge. */
import { existsSync } from 'node:fs';
import { app } from '../../../platform';
import { reportHandled } from '../../../shared/report-handled';
import type { BackgroundBridgeControlRequest, BackgroundBridgeStatus } from '../../../shared/types';
import { BACKEND_URL } from '../../config';
import { startChildProgram } from '../child-program';
import { getScriptHostSpawnConfig, productScript } from '../script-host-runtime';

const TOOL_MS = 90_000;
const OUTPUT_KEPT = 65_536;
const ERRORS_KEPT = 8192;

const MISSING = 'Bundled Kavu CLI is missing. Build or reinstall Kavu before managing background access.';

export type BackgroundBridgeAction = BackgroundBridgeControlRequest['action'] | 'ensure' | 'logout';

export interface BackgroundBridgeRequest {
  action: BackgroundBridgeAction;
  userId: string;
  backendUrl: string;
  /** The bridge gets a credential of its own with it; it goes over standard input alone. */
  accessToken?: string;
  autoStart?: boolean;
}

const toolScript = (): string => productScript(app.isPackaged ? 'kavu-cli/dist/index' : 'cli/dist/index');

export async function invokeTool(
  request: Omit<BackgroundBridgeRequest, 'backendUrl'>,
): Promise<BackgroundBridgeStatus> {
  const script = toolScript();
  if (!existsSync(script)) throw new Error(MISSING);
  const config = getScriptHostSpawnConfig(script, ['bridge', 'desktop'], {
    KAVU_API_URL: BACKEND_URL,
    KAVU_REMOTE_CLIENT_ENTRYPOINT: productScript('remote-client/dist/cli'),
    KAVU_CLI_USER: request.userId,
  });
  const child = await startChildProgram(config, { missing: MISSING });
  const { action, userId, ...options } = request;
  child.stdin?.end(JSON.stringify({ action, userId, backendUrl: BACKEND_URL, ...options }));
  let output = '';
  let errors = '';
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    output = (output + text).slice(-OUTPUT_KEPT);
  });
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    errors = (errors + text).slice(-ERRORS_KEPT);
  });
  return new Promise((resolve, reject) => {
    const limit = setTimeout(() => {
      child.kill('SIGTERM');
      reject(new Error('Bridge operation timed out. Check its status before retrying.'));
    }, TOOL_MS);
    child.on('error', reject);
    child.on('close', (code, signal) => {
      clearTimeout(limit);
      if (code !== 0) {
        console.warn(`[background-bridge] "${action}" ended with ${signal ?? code}`);
        return reject(new Error(errors.trim() || 'Could not manage background access.'));
      }
      try {
        resolve(JSON.parse(output) as BackgroundBridgeStatus);
      } catch (error) {
        reportHandled(error);
        reject(new Error('Bridge returned an invalid status.', { cause: error }));
      }
    });
  });
}
