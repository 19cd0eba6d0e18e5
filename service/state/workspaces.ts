/** Folders on users' computers that agents can reach. One is online while its program on that computer is connected. */
import { randomBytes } from 'node:crypto';
import type { Table } from '../data-file';
import { areaState, nowText, type Service } from '../service';

export interface Workspace {
  workspaceId: string;
  userId: string;
  path: string;
  machine: string;
  deviceDisplayName?: string;
  lastActive: string;
}

interface SpawnToken {
  token: string;
  userId: string;
  workspaceId: string;
  /** The device connection that asked for it; without one it was the user. */
  machineKey?: string;
}

class Workspaces {
  private readonly workspaces: Table<Workspace>;
  private readonly online = new Set<string>();
  private readonly spawnTokens = new Map<string, SpawnToken>();
  private readonly waiting = new Set<() => void>();

  constructor(service: Service) {
    this.workspaces = service.data.table('workspaces');
  }

  of(userId: string): Workspace[] {
    return this.workspaces.all().filter((workspace) => workspace.userId === userId);
  }

  /** Ids begin with the user's; nobody reaches another's. */
  belongs(userId: string, workspaceId: string): boolean {
    return workspaceId.startsWith(`${userId}/`);
  }

  remember(userId: string, workspaceId: string, fields: Partial<Workspace>): void {
    if (!this.belongs(userId, workspaceId)) return;
    const known = this.workspaces.get(workspaceId) ?? { workspaceId, userId, path: '', machine: '' };
    const given = Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
    this.workspaces.set(workspaceId, { ...known, ...given, lastActive: nowText() });
  }

  isOnline(workspaceId: string): boolean {
    return this.online.has(workspaceId);
  }

  setOnline(userId: string, workspaceId: string, online: boolean): void {
    this.remember(userId, workspaceId, {});
    if (online) this.online.add(workspaceId);
    else this.online.delete(workspaceId);
    for (const check of this.waiting) check();
  }

  /** Resolves with true once it is online, with false when the time is over. */
  waitFor(workspaceId: string, milliseconds: number): Promise<boolean> {
    return new Promise((resolve) => {
      const finish = (online: boolean) => {
        clearTimeout(timer);
        this.waiting.delete(check);
        resolve(online);
      };
      const check = () => {
        if (this.isOnline(workspaceId)) finish(true);
      };
      const timer = setTimeout(() => finish(false), milliseconds);
      this.waiting.add(check);
      check();
    });
  }

  /** A credential for the program that connects one workspace; its next one takes the place of the last. */
  spawnToken(userId: string, workspaceId: string, clientId: string, machineKey?: string): string {
    const token = randomBytes(24).toString('base64url');
    this.spawnTokens.set(`${workspaceId} ${clientId}`, { token, userId, workspaceId, machineKey });
    return token;
  }

  /** What a device connection has opened is closed with it; gives the workspaces. */
  forgetMachine(machineKey: string): string[] {
    const own = [...this.spawnTokens].filter(([, token]) => token.machineKey === machineKey);
    for (const [key] of own) this.spawnTokens.delete(key);
    return own.map(([, { workspaceId }]) => workspaceId);
  }

  ownerOfToken(token: string): { userId: string; workspaceId: string } | undefined {
    return [...this.spawnTokens.values()].find((owner) => owner.token === token);
  }
}

export const workspacesOf = areaState((service) => new Workspaces(service));
