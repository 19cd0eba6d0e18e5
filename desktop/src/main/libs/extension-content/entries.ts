/** Extension entries out of the service's lists by scope, each marked with the scope that it comes from. */
import type { HookEntry, PermissionRules, PluginEntry, ScopeStatusMap, SkillEntry } from '../../../shared/types';
import { type Fields, isPlainObject, isText } from '../../../shared/values';

/** What a read was answered with; null when it failed in any way. */
export type Reply = Fields | null;

/** The scopes that reach an agent. */
export const AGENT_SCOPES = ['system', 'user', 'agent', 'plugin'];

const text = (value: unknown): string => (isText(value) ? value : '');
const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isPlainObject) : []);
export const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.filter(isText) : []);

/** The items of the wanted scopes, scope by scope. */
function inScopes<Entry>(lists: unknown, scopes: string[], toEntry: (item: Fields, scope: string) => Entry): Entry[] {
  const byScope = isPlainObject(lists) ? lists : {};
  return scopes.flatMap((scope) => recordsIn(byScope[scope]).map((item) => toEntry(item, scope)));
}

export const skillsOf = (reply: Reply, scopes: string[]): SkillEntry[] =>
  inScopes(reply?.skills_by_scope, scopes, (item, scope) => ({
    name: text(item.name),
    description: text(item.description),
    source: text(item.source),
    scope: text(item.scope) || scope,
  }));

export const pluginsOf = (reply: Reply): PluginEntry[] =>
  inScopes(reply?.plugins_by_scope, ['system', 'user', 'agent', 'workspace', 'plugin'], toPlugin);

export const userPluginsOf = (reply: Reply): PluginEntry[] =>
  recordsIn(reply?.plugins).map((item) => toPlugin(item, 'user'));

function toPlugin(item: Fields, layer: string): PluginEntry {
  const { name, version, description, author } = item;
  return { name: text(name), version: text(version), description: text(description), author: text(author), layer };
}

export const hooksOf = (reply: Reply, scopes: string[]): HookEntry[] => inScopes(reply?.hooks_by_scope, scopes, toHook);

export const userHooksOf = (reply: Reply): HookEntry[] => recordsIn(reply?.hooks).map((item) => toHook(item, 'user'));

function toHook(item: Fields, scope: string): HookEntry {
  return {
    event: text(item.event),
    matchers: recordsIn(item.matchers).map(({ pattern, commands }) => ({
      pattern: text(pattern) || '*',
      commands: recordsIn(commands).map(({ type, command }) => ({
        type: text(type) || 'command',
        command: text(command),
      })),
    })),
    source: text(item.source),
    scope: text(item.scope) || scope,
  };
}

/** The rules of several sets one after another; a rule that stands in two of them is there twice. */
export function joinRules(...sets: unknown[]): PermissionRules {
  const records = sets.filter(isPlainObject);
  const rules = (section: keyof PermissionRules) => records.flatMap((set) => textsOf(set[section]));
  return { allow: rules('allow'), deny: rules('deny'), ask: rules('ask') };
}

export const rulesOf = (reply: Reply): PermissionRules => joinRules(...recordsIn(reply?.permissions));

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
