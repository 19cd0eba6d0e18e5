/*
 * Bundles the bridge with Vite into one self-running script and returns its text, writing nothing
 * to disk.
 */
import { build } from 'vite';

/** The bridge script as the application's build makes it. */
export async function buildBridgeScript(): Promise<string> {
  const results = await build({
    configFile: false,
    logLevel: 'error',
    build: { lib: { entry: 'desktop/src/bridge/bridge.ts', formats: ['iife'], name: 'kavuBridge' }, write: false },
  });
  // Vite may return one result or a list; only a finished build has `output`.
  const [result] = [results].flat();
  if (!result || !('output' in result)) throw new Error('The bridge script was not built');
  return result.output[0].code;
}
