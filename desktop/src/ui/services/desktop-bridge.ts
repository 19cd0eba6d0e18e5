import type { DesktopBridge } from '../../shared/bridge';

type Overrides = { [Name in keyof DesktopBridge]?: Partial<DesktopBridge[Name]> | DesktopBridge[Name] };

let merged: { from: DesktopBridge | undefined; bridge: DesktopBridge | undefined } | null = null;
let overrides: Overrides = {};

/** The desktop's side of the application, or nothing where the page runs without it. Ask for it at each use. */
export function desktopBridge(): DesktopBridge | undefined {
  const from = (globalThis as { desktopBridge?: DesktopBridge }).desktopBridge;
  if (!Object.keys(overrides).length) return from;
  if (merged?.from !== from || !merged) merged = { from, bridge: merge(from) };
  return merged.bridge;
}

export const hasDesktopBridge = (): boolean => desktopBridge() !== undefined;

/** Replaces members of the bridge (previews and tests), whose own object is frozen. Returns the undo. */
export function overrideBridge(members: Overrides): () => void {
  const before = overrides;
  overrides = { ...overrides, ...members };
  merged = null;
  return () => {
    overrides = before;
    merged = null;
  };
}

function merge(from: DesktopBridge | undefined): DesktopBridge {
  const result: Record<string, unknown> = { ...from };
  for (const [name, member] of Object.entries(overrides)) {
    const own = result[name];
    result[name] = typeof member === 'object' && typeof own === 'object' ? { ...own, ...member } : member;
  }
  return result as unknown as DesktopBridge;
}
