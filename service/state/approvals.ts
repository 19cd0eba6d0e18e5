/** Requests that wait for the user's word outside a conversation: computers that want to connect, payments. */
import { randomUUID } from 'node:crypto';
import { areaState, type Service } from '../service';

export interface Approval {
  id: string;
  userId: string;
  kind: 'local_agent_connection' | 'wallet_user_action';
  description?: string;
  tool_input: Record<string, unknown>;
}

/**
 * Holds open requests in memory only. The user's stream hears of each when it is made and when it
 * is resolved, under event names built from its kind.
 */
class Approvals {
  private readonly open = new Map<string, Approval>();

  constructor(private readonly service: Service) {}

  /** Newest first. */
  of(userId: string): Omit<Approval, 'userId'>[] {
    // A Map keeps the order of insertion, so reversing it puts the newest first.
    return [...this.open.values()]
      .filter((entry) => entry.userId === userId)
      .map(({ userId: _, ...entry }) => entry)
      .reverse();
  }

  byId(id: string): Approval | undefined {
    return this.open.get(id);
  }

  find(userId: string, id: string): Approval | undefined {
    const approval = this.byId(id);
    // A request of another user looks the same as one that does not exist.
    return approval?.userId === userId ? approval : undefined;
  }

  request(userId: string, fields: Omit<Approval, 'id' | 'userId'>): string {
    const id = randomUUID();
    this.open.set(id, { id, userId, ...fields });
    this.service.streams.send('user', userId, `${fields.kind}_requested`, { id, ...fields });
    return id;
  }

  resolve({ id, userId, kind }: Approval, status: string): void {
    // Only removes and announces; acting on the status is left to the caller.
    this.open.delete(id);
    this.service.streams.send('user', userId, `${kind}_resolved`, { request_id: id, status });
  }
}

export const approvalsOf = areaState((service) => new Approvals(service));
