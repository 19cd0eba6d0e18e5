/**
 * The documents that tell an agent who it is. They lie in the user's folder on the agent's computer; only an agent that
 * has no computer yet keeps them here.
 */
import type { Service } from '../service';
import { type Agent, agentsOf } from './agents';
import { type Folder, foldersOf } from './folders';
import { workspacesOf } from './workspaces';

/** An application that has just started connects the user's folder within this time. */
const START_LIMIT_MS = 3000;

async function homeOf(service: Service, agent: Agent): Promise<Folder | null> {
  const machineId = agent.project.machine_id;
  if (!machineId) return null;
  const workspaceId = `${agent.userId}/${machineId}/user-root`;
  const isStarting = service.streams.to('machine', machineId).some(({ address }) => address.userId === agent.userId);
  if (isStarting) await workspacesOf(service).waitFor(workspaceId, START_LIMIT_MS);
  return foldersOf(service).connected(workspaceId);
}

const placeOf = (agent: Agent, name: string): string => `agents/${agent.slug}/${name}`;

export async function readPersona(service: Service, agent: Agent, name: string): Promise<string> {
  const home = await homeOf(service, agent);
  if (!home) return agent.docs[name] ?? '';
  const files = await home.list(`agents/${agent.slug}`);
  // An empty document is no file.
  if (!files.some((file) => file.name === name)) return '';
  return (await home.read(placeOf(agent, name))).bytes.toString('utf8').trim();
}

export async function writePersona(service: Service, agent: Agent, name: string, text: string): Promise<void> {
  const home = await homeOf(service, agent);
  if (!home) {
    agent.docs[name] = text;
    agentsOf(service).save(agent);
  } else if (text) await home.write(placeOf(agent, name), `${text}\n`);
  else await home.remove(placeOf(agent, name));
}
