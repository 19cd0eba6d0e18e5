import { readFileSync } from 'node:fs';
import { askProgram } from './run-program';
import type { SystemProcesses } from './types';

/** PowerShell alone needs a second or two to start. */
const POWERSHELL_LIMIT_MS = 5000;

export const processes: SystemProcesses = {
  commandLineOf(pid) {
    // A number, and so nothing that a shell could take for more.
    if (!Number.isSafeInteger(pid) || pid < 1) return '';
    if (process.platform === 'win32') {
      const command = `Get-CimInstance Win32_Process -Filter 'ProcessId = ${pid}' | Select-Object -ExpandProperty CommandLine`;
      return askProgram('powershell.exe', ['-NoProfile', '-Command', command], POWERSHELL_LIMIT_MS);
    }
    if (process.platform !== 'linux') return askProgram('ps', ['-ww', '-o', 'command=', '-p', String(pid)]);
    try {
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ').trim();
    } catch {
      // There is no such process any more.
      return '';
    }
  },
};
