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

/** A file of the interface folder, or null for every other address. A missing file is an error. */
export async function readInterfaceFile(folder: string, url: URL): Promise<{ type: string; content: Buffer } | null> {
  if (url.protocol !== 'file:' || url.host) return null;
  const path = fileURLToPath(url);
  const within = relative(folder, path);
  if (within.startsWith('..') || isAbsolute(within)) return null;
  return { type: TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream', content: await readFile(path) };
}
