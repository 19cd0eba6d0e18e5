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
import { useAgentsStore } from './useAgentsStore';
import { userScope } from './user-scope';

interface Edit {
  value: unknown;
  /** What was saved as the change began, in which version of the agent. */
  base: unknown;
  since?: string;
}

type Edits = { [Field in AgentField]?: Edit };

interface EditsState {
  byAgent: Readonly<Record<string, Edits>>;
  /** Under way to the service. */
  sending: Readonly<Record<string, readonly AgentField[]>>;
}

const DRAFTS = 'agent';
/** Several switches pressed one after another go out together. */
const AUTO_SAVE_MS = 600;

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);
const fieldNames = (edits: object) => Object.keys(edits) as AgentField[];
const findAgent = (slug: string) => useAgentsStore.getState().agents.find((agent) => agent.slug === slug);

export const useAgentEdits = create<EditsState>()(() => ({ byAgent: {}, sending: {} }));

const timers = new Map<string, ReturnType<typeof setTimeout>>();
const inOrder = keyedQueue<string>();
const user = userScope(() => {
  for (const timer of timers.values()) clearTimeout(timer);
  timers.clear();
  useAgentEdits.setState({ byAgent: {}, sending: {} });
});

function store(key: string, edits: Edits): void {
  const { [key]: _, ...others } = useAgentEdits.getState().byAgent;
  const byAgent = fieldNames(edits).length ? { ...others, [key]: edits } : others;
  useAgentEdits.setState({ byAgent });
  keepDrafts(DRAFTS, byAgent);
}

export const editsOf = (key: string): Edits => useAgentEdits.getState().byAgent[key] ?? {};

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

/**
 * The version that a save names: the newest, unless somebody else has changed one of these very fields. Then it is the
 * one that the user started from, which the service refuses once.
 */
function versionFor(agent: AgentRecord, saved: AgentFields, edits: Edits): string | undefined {
  const overtaken = Object.entries(edits).find(([name, { base }]) => !isSame(base, saved[name as AgentField]));
  return overtaken?.[1].since ?? agent.updated_at;
}

type Send = (agent: AgentRecord, fields: AgentFields, version: string | undefined, edits: Edits) => Promise<boolean>;

/** One save of an agent at a time. Each starts from what the one before has left. */
function save(slug: string, isMeant: (name: AgentField) => boolean, send: Send): Promise<boolean> {
  const isSameUser = user.same();
  return inOrder(slug, async () => {
    const agent = isSameUser() && findAgent(slug);
    if (!agent) return false;
    const edits = editsOf(slug);
    const names = fieldNames(edits).filter(isMeant);
    const sent: Edits = Object.fromEntries(names.map((name) => [name, edits[name]]));
    const saved = fieldsOf(agent);
    const tell = (sending: readonly AgentField[]) =>
      useAgentEdits.setState((state) => ({ sending: { ...state.sending, [slug]: sending } }));
    tell(names);
    const isDone = await send(agent, withEdits(saved, sent), versionFor(agent, saved, sent), sent);
    if (!isSameUser()) return isDone;
    tell([]);
    const now = editsOf(slug);
    const version = findAgent(slug)?.updated_at;
    const left = Object.entries(now).flatMap(([name, one]): [string, Edit][] => {
      const before = sent[name as AgentField];
      if (!before) return [[name, one]];
      // Refused: the user has been told, and the next try counts.
      if (!isDone) return [[name, { ...one, since: version }]];
      return one === before ? [] : [[name, { ...one, base: before.value, since: version }]];
    });
    store(slug, Object.fromEntries(left));
    return isDone;
  });
}

const isForButton = (name: AgentField): boolean => name !== 'slug';
const isForSwitch = (name: AgentField): boolean => SAVED_AT_ONCE.includes(name);

/** Everything that was changed of an agent but its handle, which has a button of its own. */
export const saveAgent = (slug: string, newSlug?: string): Promise<boolean> => {
  clearTimeout(timers.get(slug));
  return save(slug, isForButton, async (agent, fields, version, edits) => {
    const { card, config, project } = recordParts(agent, fields);
    const soul = edits.soul_md && fields.soul_md;
    const identity = edits.identity_md && fields.identity_md;
    const { updateAgent } = useAgentsStore.getState();
    return updateAgent(slug, card, config, version, newSlug, project, soul, identity);
  });
};

/** Gives the agent another handle. What is being typed moves along. */
export async function renameAgent(slug: string, newSlug: string): Promise<boolean> {
  if (!(await saveAgent(slug, newSlug))) return false;
  const { slug: _, ...left } = editsOf(slug);
  store(slug, {});
  store(newSlug, { ...left, ...editsOf(newSlug) });
  if (fieldNames(left).some(isForSwitch)) saveSoon(newSlug);
  return true;
}

/** Sends what takes effect at once, on top of what is saved of all the rest. */
export const saveSwitches = (slug: string): Promise<boolean> => {
  clearTimeout(timers.get(slug));
  if (!fieldNames(editsOf(slug)).some(isForSwitch)) return Promise.resolve(true);
  return save(slug, isForSwitch, (agent, fields, version) =>
    useAgentsStore.getState().updateAgentConfig(slug, recordParts(agent, fields).config, version),
  );
};

/** Of an agent that runs elsewhere; the rest of it is changed there. */
export const saveDescription = (slug: string): Promise<boolean> =>
  save(
    slug,
    (name) => name === 'description',
    (_agent, { description }, version) =>
      useAgentsStore.getState().updateAgentMetadata(slug, { description: description.trim() }, version),
  );

function saveSoon(slug: string): void {
  clearTimeout(timers.get(slug));
  timers.set(
    slug,
    setTimeout(() => void saveSwitches(slug), AUTO_SAVE_MS),
  );
}

/** What was switched just before the application ended is sent as soon as the agents are known again. */
function sendLeftovers(): void {
  for (const [slug, edits] of Object.entries(useAgentEdits.getState().byAgent)) {
    const agent = findAgent(slug);
    if (agent && !agent.external_runtime && fieldNames(edits).some(isForSwitch)) saveSoon(slug);
  }
}

useAgentsStore.subscribe((state, before) => {
  if (state.agentsLoaded && !before.agentsLoaded) sendLeftovers();
});
onDraftsRead(() => {
  useAgentEdits.setState({ byAgent: Object.fromEntries(keptDrafts<Edits>(DRAFTS)) });
  sendLeftovers();
});

/** Deletes an agent for good, with whatever was being changed of it. */
export async function removeAgent(slug: string): Promise<boolean> {
  clearTimeout(timers.get(slug));
  const isDone = await useAgentsStore.getState().deleteAgent(slug);
  if (isDone) forgetEdits(slug);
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
  /** Under which the changes are kept: the handle of an agent, or what else is being made. */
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
