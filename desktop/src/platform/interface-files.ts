/*
 * Turns an address of the page into a file inside the interface folder and reads that file with
 * its content type. The two steps are separate: the first only compares paths and touches no disk,
 * so a missing file shows only on reading.
 */
import { readFile } from 'node:fs/promises';
import { extname, isAbsolute, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.txt': 'text/plain; charset=utf-8',
};

/** The path of a file of the interface folder, there or not; null for every other address. */
export function interfaceFile(folder: string, url: URL): string | null {
  // A host in a file address would mean another computer.
  if (url.protocol !== 'file:' || url.host) return null;
  const path = fileURLToPath(url);
  const within = relative(folder, path);
  // From '/app/ui', the file '/app/x.js' is '../x.js' and is refused. On Windows a path on another
  // drive stays absolute, hence the second check.
  return within.startsWith('..') || isAbsolute(within) ? null : path;
}

/** Fails when the file is missing. */
export const readInterfaceFile = async (path: string): Promise<{ type: string; content: Buffer }> => ({
  type: TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
  content: await readFile(path),
});
