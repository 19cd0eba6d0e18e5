/** Extension entries out of the service's lists by scope, each marked with the scope that it comes from. */
import type { HookEntry, PermissionRules, PluginEntry, ScopeStatusMap, SkillEntry } from '../../../shared/types';
import { type Fields, isPlainObject, isText, recordsOf, textOf } from '../../../shared/values';

/** What a read was answered with; null when it failed in any way. */
export type Reply = Fields | null;

/** The scopes that reach an agent. */
export const AGENT_SCOPES = ['system', 'user', 'agent', 'plugin'];

export const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.filter(isText) : []);

/** The items of the wanted scopes, scope by scope. */
function inScopes<Entry>(lists: unknown, scopes: string[], toEntry: (item: Fields, scope: string) => Entry): Entry[] {
  const byScope = isPlainObject(lists) ? lists : {};
  return scopes.flatMap((scope) => recordsOf(byScope[scope]).map((item) => toEntry(item, scope)));
}

export const skillsOf = (reply: Reply, scopes: string[]): SkillEntry[] =>
  inScopes(reply?.skills_by_scope, scopes, (item, scope) => ({
    name: textOf(item.name),
    description: textOf(item.description),
    source: textOf(item.source),
    scope: textOf(item.scope) || scope,
  }));

export const pluginsOf = (reply: Reply): PluginEntry[] =>
  inScopes(reply?.plugins_by_scope, ['system', 'user', 'agent', 'workspace', 'plugin'], toPlugin);

export const userPluginsOf = (reply: Reply): PluginEntry[] =>
  recordsOf(reply?.plugins).map((item) => toPlugin(item, 'user'));

function toPlugin(item: Fields, layer: string): PluginEntry {
  const { name, version, description, author } = item;
  return {
    name: textOf(name),
    version: textOf(version),
    description: textOf(description),
    author: textOf(author),
    layer,
  };
}

export const hooksOf = (reply: Reply, scopes: string[]): HookEntry[] => inScopes(reply?.hooks_by_scope, scopes, toHook);

export const userHooksOf = (reply: Reply): HookEntry[] => recordsOf(reply?.hooks).map((item) => toHook(item, 'user'));

function toHook(item: Fields, scope: string): HookEntry {
  return {
    event: textOf(item.event),
    matchers: recordsOf(item.matchers).map(({ pattern, commands }) => ({
      pattern: textOf(pattern) || '*',
      commands: recordsOf(commands).map(({ type, command }) => ({
        type: textOf(type) || 'command',
        command: textOf(command),
      })),
    })),
    source: textOf(item.source),
    scope: textOf(item.scope) || scope,
  };
}

/** The rules of several sets one after another; a rule that stands in two of them is there twice. */
export function joinRules(...sets: unknown[]): PermissionRules {
  const records = sets.filter(isPlainObject);
  const rules = (section: keyof PermissionRules) => records.flatMap((set) => textsOf(set[section]));
  return { allow: rules('allow'), deny: rules('deny'), ask: rules('ask') };
}

export const rulesOf = (reply: Reply): PermissionRules => joinRules(...recordsOf(reply?.permissions));

/** How the service could read one scope; nothing when there is no answer. */
export function getScopeStatus(reply: Reply, scope: string): ScopeStatusMap {
  if (!reply) return {};
  const status = isPlainObject(reply.scope_status) ? reply.scope_status[scope] : undefined;
  return { [scope]: isPlainObject(status) ? (status as ScopeStatusMap[string]) : { status: 'ok' } };
}

export const mergeScopeStatus = (...parts: (ScopeStatusMap | undefined)[]): ScopeStatusMap =>
  Object.assign({}, ...parts);

export const scopeStatusOf = (reply: Reply, scopes: string[]): ScopeStatusMap =>
  mergeScopeStatus(...scopes.map((scope) => getScopeStatus(reply, scope)));
