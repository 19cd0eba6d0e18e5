import type { PanelActions, PanelState } from './types';

export interface PanelAccess {
  get: () => PanelState;
  set: (fields: Partial<PanelState> | ((state: PanelState) => Partial<PanelState>)) => void;
}

/** The actions of one part of the panel's state. */
export type Slice<Names extends keyof PanelActions> = Pick<PanelActions, Names>;

export const FILES_TAB = '__files__';
export const AGENT_FILES_TAB = '__agent_files__';
export const WORKSPACE_FILES_TAB = '__workspace_files__';
export const SCHEDULE_RUNS_TAB = '__schedule_runs__';
export const NOTIFICATIONS_TAB = '__notifications__';
export const DEAL_PROGRESS_TAB = '__deal_progress__';
export const LINKED_CHATS_TAB = '__linked_a2a__';
export const LOCAL_AGENTS_TAB = '__local_agents__';

/** The record without one of its entries; the very same record where it has none. */
export function without<Value>(record: Record<string, Value>, key: string): Record<string, Value> {
  if (!(key in record)) return record;
  const { [key]: _gone, ...rest } = record;
  return rest;
}
