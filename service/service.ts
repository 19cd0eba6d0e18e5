import { randomBytes } from 'node:crypto';
import type { HttpBindings } from '@hono/node-server';
import type { Hono } from 'hono';
import type { DataFile } from './data-file';
import type { EventStreams } from './event-streams';

/** What every route and state module of the service is given. */
export interface Service {
  settings: {
    tokenLifeSeconds: number;
    /** Factor on every pause of the agent; 0 leaves them out. */
    pace: number;
    /** How old the next summary of a thread is to be. */
    summaryLagMs?: () => number;
  };
  data: DataFile;
  streams: EventStreams;
  /** For the developer's eyes: codes and paths that nothing answers. */
  print(text: string): void;
}

export interface RequestVariables {
  userId: string;
  sessionId: string;
  /** Set when a failure switch wants the event stream of this request broken. */
  cut?: { events?: number; bytes?: number };
}

export type Env = { Bindings: HttpBindings; Variables: RequestVariables };
export type App = Hono<Env>;

/**
 * Gives an area of the service its own state, made on first use. An area needs nothing but its own files:
 * `export const contactsOf = areaState((service) => new Contacts(service));`
 */
export function areaState<State>(create: (service: Service) => State): (service: Service) => State {
  const states = new WeakMap<Service, State>();
  return (service) => {
    const state = states.get(service) ?? create(service);
    states.set(service, state);
    return state;
  };
}

export const newId = (prefix: string): string => `${prefix}_${randomBytes(12).toString('hex')}`;
let latest = 0;

/** Each time is given once, so that what came later is seen to be later. */
export function nowText(): string {
  latest = Math.max(Date.now(), latest + 1);
  return new Date(latest).toISOString();
}
