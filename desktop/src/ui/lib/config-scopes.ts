/** The levels of configuration that skills, plugins, hooks, rules and MCP servers come from. */
import { useMemo } from 'react';
import type { ScopeStatusMap } from '../../shared/types';

export type ConfigScope = 'system' | 'user' | 'agent' | 'workspace' | 'plugin';

/** In the order in which lists show them. A level that this version doesn't know comes last, under its own name. */
export const CONFIG_SCOPE_ORDER: readonly string[] = ['system', 'user', 'agent', 'workspace', 'plugin'];

const SCOPE_LABELS: ReadonlyMap<string, string> = new Map([
  ['system', 'System'],
  ['user', 'User'],
  ['agent', 'Agent'],
  ['workspace', 'Workspace'],
  ['plugin', 'Plugin'],
]);

export const scopeLabel = (scope: string): string => SCOPE_LABELS.get(scope) ?? scope;

const positionOf = (scope: string): number => {
  const position = CONFIG_SCOPE_ORDER.indexOf(scope);
  return position < 0 ? CONFIG_SCOPE_ORDER.length : position;
};

/** `scopeOf` stays the same function; within a level the order stays as it was. */
export const useScopeOrderedItems = <Item>(items: readonly Item[], scopeOf: (item: Item) => string): Item[] =>
  useMemo(() => items.toSorted((a, b) => positionOf(scopeOf(a)) - positionOf(scopeOf(b))), [items, scopeOf]);

const SCOPE_UNAVAILABLE_MESSAGES: ReadonlyMap<string, string> = new Map([
  ['missing_user_root_workspace_id', 'User scope unavailable: user-root workspace is not set.'],
  ['workspace_offline_or_unregistered', 'Scope unavailable: workspace is offline or not registered.'],
  ['workspace_read_failed', 'Scope unavailable: failed to read files from workspace.'],
]);

/** What to say of the levels that could not be read, each thing once. */
export function unavailableScopes(scopeStatus: ScopeStatusMap = {}): string[] {
  const missing = Object.entries(scopeStatus).filter(([, state]) => state?.status === 'unavailable');
  const lines = missing.map(
    ([scope, { reason }]) =>
      SCOPE_UNAVAILABLE_MESSAGES.get(String(reason ?? '').trim()) ?? `${scopeLabel(scope)} scope unavailable.`,
  );
  return [...new Set(lines)];
}
