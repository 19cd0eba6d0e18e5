/** The connections to the service. */
import type { Socket } from 'node:net';
import { Agent, buildConnector, fetch as send } from 'undici';
import { noteServiceTime } from '../service-clock';

const IDLE_MS = 4000;

/** A stream may be silent for long, so only the system's own probes tell that its connection has died. */
const PROBE_AFTER_MS = 10_000;

const openSocket = buildConnector({ keepAliveInitialDelay: PROBE_AFTER_MS });
const sockets = new Set<Socket>();

const connect: buildConnector.connector = (options, callback) =>
  openSocket(options, (...result) => {
    const [, socket] = result;
    if (socket) {
      sockets.add(socket);
      socket.once('close', () => sockets.delete(socket));
    }
    callback(...result);
  });

/** Whether a connection to the service goes out from one of these addresses of this computer. */
export const isConnectedFrom = (addresses: readonly string[]): boolean =>
  [...sockets].some(({ localAddress }) => localAddress !== undefined && addresses.includes(localAddress));

/** Each holds connections of its own since the given time; the newest one takes the next request. */
const agents = new Map<Agent, number>();
let newest = openAgent();
let usedAt = Date.now();

function openAgent(): Agent {
  // A stream may be silent for hours and a turn may take its time to be accepted.
  const agent = new Agent({ connect, headersTimeout: 0, bodyTimeout: 0, keepAliveMaxTimeout: IDLE_MS });
  agents.set(agent, Date.now());
  return agent;
}

/**
 * A connection that nobody used for a while may be dead without a sign of it, and a request on it would wait for ever.
 * A timer closes it in time unless the computer sleeps; so the clock is asked too. What still runs goes on.
 */
function currentAgent(): Agent {
  const now = Date.now();
  if (now - usedAt > IDLE_MS) {
    for (const agent of agents.keys()) if (Object.keys(agent.stats).length === 0) agents.delete(agent);
    newest = openAgent();
  }
  usedAt = now;
  return newest;
}

/** Sends with no other time limit than the signal's. */
export async function patientFetch(url: string, init: RequestInit): Promise<Response> {
  const options = { ...init, dispatcher: currentAgent() } as Parameters<typeof send>[1];
  const answer = (await send(url, options)) as unknown as Response;
  noteServiceTime(answer);
  return answer;
}

/** The computer has slept: what waits on connections from before would not learn that they are dead. */
export function dropOldConnections(): void {
  for (const [agent, openedAt] of agents) {
    // A request may have been faster than the news of the sleep.
    if (Date.now() - openedAt <= IDLE_MS) continue;
    agents.delete(agent);
    void agent.destroy();
    if (agent === newest) newest = openAgent();
  }
}
