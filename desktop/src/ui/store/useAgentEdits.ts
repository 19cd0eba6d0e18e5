/**
 * What the user has changed of their agents and isn't saved yet, field by field. A form shows the agent with these
 * changes over it: news of an agent reach all other fields, and nothing but its save takes a change away. They are kept
 * over a restart.
 */
import { useMemo } from 'react';
import { create } from 'zustand';
import { keyedQueue } from '../../shared/async';
import type { AgentRecord } from '../../shared/types';
import { keepDrafts, keptDrafts, onDraftsRead } from '../services/drafts';
import { type AgentField, type AgentFields, fieldsOf, recordParts, SAVED_AT_ONCE } from './agent-fields';
import { agentKey } from './agent-records';
import { takeAgentsError, useAgentsStore } from './useAgentsStore';
import { userScope } from './user-scope';

interface Edit {
  value: unknown;
  /** What was saved as the change began, in which version of the agent. */
  base: unknown;
  since?: string;
}

type Edits = { [Field in AgentField]?: Edit };

/** All by the key of the agent, or of the form for a new one. */
interface EditsState {
  byAgent: Readonly<Record<string, Edits>>;
  /** Under way to the service. */
  sending: Readonly<Record<string, readonly AgentField[]>>;
  /** Why switches don't stand yet; null once they do. */
  refused: Readonly<Record<string, string | null>>;
}

const DRAFTS = 'agent';
/** Several switches pressed one after another go out together. */
const AUTO_SAVE_MS = 600;

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);
const fieldNames = (edits: object) => Object.keys(edits) as AgentField[];
const findAgent = (key: string) => useAgentsStore.getState().agents.find((agent) => agentKey(agent) === key);
const keyOf = (slug: string): string =>
  agentKey(useAgentsStore.getState().agents.find((agent) => agent.slug === slug) ?? { slug });

export const useAgentEdits = create<EditsState>()(() => ({ byAgent: {}, sending: {}, refused: {} }));

const timers = new Map<string, ReturnType<typeof setTimeout>>();
const inOrder = keyedQueue<string>();
const user = userScope(() => {
  for (const timer of timers.values()) clearTimeout(timer);
  timers.clear();
  useAgentEdits.setState(useAgentEdits.getInitialState(), true);
});

function store(key: string, edits: Edits): void {
  const { [key]: _, ...others } = useAgentEdits.getState().byAgent;
  const byAgent = fieldNames(edits).length ? { ...others, [key]: edits } : others;
  useAgentEdits.setState({ byAgent });
  keepDrafts(DRAFTS, byAgent);
}

const editsOf = (key: string): Edits => useAgentEdits.getState().byAgent[key] ?? {};

export function forgetEdits(key: string, names?: readonly AgentField[]): void {
  const kept = names ? Object.entries(editsOf(key)).filter(([name]) => !names.includes(name as AgentField)) : [];
  store(key, Object.fromEntries(kept));
}

function edit(key: string, saved: AgentFields, patch: Partial<AgentFields>, since?: string): void {
  const before = editsOf(key);
  const changed = fieldNames(patch).map((name): [AgentField, Edit] => {
    const { base, since: begun } = before[name] ?? { base: saved[name], since };
    return [name, { value: patch[name], base, since: begun }];
  });
  const edits = { ...before, ...Object.fromEntries(changed) };
  store(key, inOrder.isBusy(key) ? edits : withoutEqual(edits, saved));
}

/** What is as it was saved is no change. */
const withoutEqual = (edits: Edits, saved: AgentFields): Edits =>
  Object.fromEntries(Object.entries(edits).filter(([name, { value }]) => !isSame(value, saved[name as AgentField])));

const withEdits = (saved: AgentFields, edits: Edits): AgentFields => ({
  ...saved,
  ...Object.fromEntries(Object.entries(edits).map(([name, { value }]) => [name, value])),
});

/** A field that somebody else has changed too, since the user began to. */
const overtaken = (saved: AgentFields, edits: Edits): Edit | undefined =>
  Object.entries(edits).find(([name, { base }]) => !isSame(base, saved[name as AgentField]))?.[1];

/**
 * The version that a save names: the newest, unless somebody else has changed one of these very fields. Then it is the
 * one that the user started from, which the service refuses once. Documents may be older than the rest of the agent.
 */
function versionFor(agent: AgentRecord, saved: AgentFields, edits: Edits): string | undefined {
  const isOfDocuments = edits.soul_md || edits.identity_md;
  return overtaken(saved, edits)?.since ?? ((isOfDocuments && agent.docsVersion) || agent.updated_at);
}

type Send = (agent: AgentRecord, fields: AgentFields, version: string | undefined, edits: Edits) => Promise<boolean>;

/** One save of an agent at a time. Each starts from what the one before has left. */
function save(slug: string, isMeant: (name: AgentField) => boolean, send: Send): Promise<boolean> {
  const isSameUser = user.same();
  const key = keyOf(slug);
  return inOrder(key, async () => {
    const edits = editsOf(key);
    const names = fieldNames(edits).filter(isMeant);
    const sent: Edits = Object.fromEntries(names.map((name) => [name, edits[name]]));
    const tell = (sending: readonly AgentField[]) =>
      useAgentEdits.setState((state) => ({ sending: { ...state.sending, [key]: sending } }));
    const attempt = async (tried?: string): Promise<boolean> => {
      const agent = isSameUser() && findAgent(key);
      if (!agent) return false;
      const saved = fieldsOf(agent);
      const version = versionFor(agent, saved, sent);
      // Somebody else has changed other things of it: these go on top.
      if (tried && (version === tried || overtaken(saved, sent))) return false;
      return (await send(agent, withEdits(saved, sent), version, sent)) || (!tried && attempt(version));
    };
    tell(names);
    const isDone = await attempt();
    if (!isSameUser()) return isDone;
    tell([]);
    const now = editsOf(key);
    const version = findAgent(key)?.updated_at;
    const left = Object.entries(now).flatMap(([name, one]): [string, Edit][] => {
      const before = sent[name as AgentField];
      if (!before) return [[name, one]];
      // Refused: the user has been told, and the next try counts.
      if (!isDone) return [[name, { ...one, since: version }]];
      return one === before ? [] : [[name, { ...one, base: before.value, since: version }]];
    });
    store(key, Object.fromEntries(left));
    return isDone;
  });
}

const isForButton = (name: AgentField): boolean => name !== 'slug';
const isForSwitch = (name: AgentField): boolean => SAVED_AT_ONCE.includes(name);

/** Everything that was changed of an agent but its handle, which has a button of its own. */
export const saveAgent = (slug: string, newSlug?: string): Promise<boolean> => {
  clearTimeout(timers.get(keyOf(slug)));
  return save(slug, isForButton, async (agent, fields, version, edits) => {
    const { card, config, project } = recordParts(agent, fields);
    const soul = edits.soul_md && fields.soul_md;
    const identity = edits.identity_md && fields.identity_md;
    const { updateAgent } = useAgentsStore.getState();
    return updateAgent(agent.slug, card, config, version, newSlug, project, soul, identity);
  });
};

/** Gives the agent another handle, with all that was changed of it. */
export async function renameAgent(slug: string, newSlug: string): Promise<boolean> {
  const key = keyOf(slug);
  const isDone = await saveAgent(slug, newSlug);
  if (isDone) forgetEdits(key, ['slug']);
  return isDone;
}

/** Sends what takes effect at once, on top of what is saved of all the rest. */
export const saveSwitches = (slug: string): Promise<boolean> => {
  const key = keyOf(slug);
  clearTimeout(timers.get(key));
  if (!fieldNames(editsOf(key)).some(isForSwitch)) return Promise.resolve(true);
  return save(slug, isForSwitch, (agent, fields, version) =>
    useAgentsStore.getState().updateAgentConfig(agent.slug, recordParts(agent, fields).config, version),
  );
};

/** The same where no "Save" stands beside them: why they were refused stays in sight until they stand. */
export async function applySwitches(slug: string): Promise<void> {
  const key = keyOf(slug);
  const isSameUser = user.same();
  const reason = (await saveSwitches(slug)) ? null : takeAgentsError();
  if (isSameUser()) useAgentEdits.setState(({ refused }) => ({ refused: { ...refused, [key]: reason } }));
}

/** Of an agent that runs elsewhere; the rest of it is changed there. */
export const saveDescription = (slug: string): Promise<boolean> =>
  save(
    slug,
    (name) => name === 'description',
    (agent, { description }, version) =>
      useAgentsStore.getState().updateAgentMetadata(agent.slug, { description: description.trim() }, version),
  );

function saveSoon(key: string): void {
  const apply = () => {
    const agent = findAgent(key);
    if (agent) void applySwitches(agent.slug);
  };
  clearTimeout(timers.get(key));
  timers.set(key, setTimeout(apply, AUTO_SAVE_MS));
}

/** What was switched just before the application ended is sent at its next start, once the agents are known. */
export function sendLeftovers(): void {
  const { agentsLoaded, loadAgents } = useAgentsStore.getState();
  for (const [key, edits] of Object.entries(useAgentEdits.getState().byAgent)) {
    if (!fieldNames(edits).some(isForSwitch)) continue;
    if (!agentsLoaded) return void loadAgents();
    const agent = findAgent(key);
    if (agent && !agent.external_runtime) saveSoon(key);
  }
}

useAgentsStore.subscribe((state, before) => {
  if (state.agentsLoaded && !before.agentsLoaded) sendLeftovers();
});
onDraftsRead(() => useAgentEdits.setState({ byAgent: Object.fromEntries(keptDrafts<Edits>(DRAFTS)) }));

/** Deletes an agent for good, with whatever was being changed of it. */
export async function removeAgent(slug: string): Promise<boolean> {
  const key = keyOf(slug);
  clearTimeout(timers.get(key));
  const isDone = await useAgentsStore.getState().deleteAgent(slug);
  if (isDone) forgetEdits(key);
  return isDone;
}

export interface AgentForm {
  /** The agent with the user's changes. */
  fields: AgentFields;
  change: (patch: Partial<AgentFields>) => void;
  isChanged: (...names: AgentField[]) => boolean;
  isSaving: (...names: AgentField[]) => boolean;
  /** Puts back what is saved. */
  undo: (...names: AgentField[]) => void;
  /** What somebody else has saved in a field that the user is changing. */
  elsewhere: (name: AgentField) => unknown;
}

interface FormOptions {
  /** Under which the changes are kept: that of an agent, or what else is being made. */
  key: string;
  agent: Partial<AgentRecord>;
  /** Switches take effect by themselves. */
  savesAtOnce?: boolean;
}

export function useAgentForm({ key, agent, savesAtOnce = false }: FormOptions): AgentForm {
  const edits = useAgentEdits(({ byAgent }) => byAgent[key]);
  const sending = useAgentEdits((state) => state.sending[key]);
  return useMemo(() => {
    const saved = fieldsOf(agent);
    const isChanged = (name: AgentField) => edits?.[name] !== undefined && !isSame(edits[name].value, saved[name]);
    return {
      fields: withEdits(saved, edits ?? {}),
      change: (patch) => {
        edit(key, saved, patch, agent.updated_at);
        if (savesAtOnce && fieldNames(patch).some(isForSwitch)) saveSoon(key);
      },
      isChanged: (...names) => names.some(isChanged),
      isSaving: (...names) => names.some((name) => sending?.includes(name)),
      undo: (...names) => forgetEdits(key, names),
      elsewhere: (name) => (isChanged(name) && !isSame(edits![name]!.base, saved[name]) ? saved[name] : undefined),
    };
  }, [key, agent, edits, sending, savesAtOnce]);
}
