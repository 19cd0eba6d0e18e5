/** Who knows whom, and who has asked. */
import { refuse } from '../answers';
import type { Table } from '../data-file';
import { areaState, newId, nowText, type Service } from '../service';
import { type Account, accountsOf } from './accounts';
import { peopleOf } from './people';

/**
 * One record stands for a pair of users, whichever of them asked. The direction matters only while
 * it is open, to tell who may answer.
 */
interface Connection {
  id: string;
  from: string;
  to: string;
  message: string;
  isAccepted: boolean;
  createdAt: string;
}

export type ConnectionStatus = 'connected' | 'pending_sent' | 'pending_received' | 'none';

/** How long a neighbour thinks about it. */
const THINKING_MS = 1500;

class Connections {
  private readonly connections: Table<Connection>;

  constructor(private readonly service: Service) {
    this.connections = service.data.table('connections');
  }

  /** The people that a user is connected with, each with the connection's id. */
  of(userId: string): { id: string; other: Account }[] {
    return this.entries(userId, ({ isAccepted }) => isAccepted);
  }

  received(userId: string): { id: string; other: Account; message: string }[] {
    return this.entries(userId, ({ isAccepted, to }) => !isAccepted && to === userId);
  }

  sent(userId: string): { id: string; other: Account; message: string }[] {
    return this.entries(userId, ({ isAccepted, from }) => !isAccepted && from === userId);
  }

  /**
   * The answer depends on who asks: the same open record is "pending_sent" for one side and
   * "pending_received" for the other.
   */
  status(userId: string, otherId: string): ConnectionStatus {
    const connection = this.between(userId, otherId);
    if (!connection) return 'none';
    if (connection.isAccepted) return 'connected';
    return connection.from === userId ? 'pending_sent' : 'pending_received';
  }

  request(userId: string, other: Account, message: string): 'created' | 'auto_accepted' {
    // The checks rely on refuse not returning. Together they keep a pair from getting a second
    // record.
    if (other.id === userId) refuse(422, 'You cannot connect with yourself.');
    const status = this.status(userId, other.id);
    if (status === 'connected') refuse(409, `You're already connected to @${other.username}.`);
    if (status === 'pending_sent') refuse(409, `A request to @${other.username} is already pending.`);
    // Two people who ask each other are connected at once: the request already there is accepted
    // and no new one is stored.
    if (status === 'pending_received') {
      this.accept(this.between(userId, other.id)!);
      return 'auto_accepted';
    }
    const id = newId('conn');
    const fields = { id, from: userId, to: other.id, message, isAccepted: false, createdAt: nowText() };
    const connection = this.connections.set(id, fields);
    const { username, displayName } = accountsOf(this.service).byId(userId)!;
    const requester = { requester_username: username, requester_display_name: displayName };
    this.tell(other.id, 'connection_request', { id, ...requester, message });
    // A neighbour accepts by itself after 1500 ms times the pace, so 750 ms at a pace of 0.5. Even
    // at 0 it happens in a later turn, after "created" has been returned.
    if (peopleOf(this.service).isNeighbour(other)) {
      setTimeout(() => {
        // The request may have been withdrawn or declined in the meantime. If it was accepted
        // already, accept does nothing, so no event is sent twice.
        if (this.connections.get(id)) this.accept(connection);
      }, THINKING_MS * this.service.settings.pace).unref();
    }
    return 'created';
  }

  /** Ends with both sides connected, whatever stood between them before. */
  connect(userId: string, otherId: string): void {
    // With nothing between the two, a request is made first and accepted right below. An open
    // request from either side is accepted directly, and an existing connection is left alone
    // without events.
    if (this.status(userId, otherId) === 'none') this.request(userId, accountsOf(this.service).byId(otherId)!, '');
    // Read only after the request above, which may have just created the record.
    const connection = this.between(userId, otherId)!;
    if (!connection.isAccepted) this.accept(connection);
  }

  answer(userId: string, id: string, isAccepted: boolean): void {
    const connection = this.connections.get(id);
    // Only the person asked may answer, and only once; the asker, a stranger and a late answer all
    // get the same 404.
    if (connection?.to !== userId || connection.isAccepted) refuse(404, 'This request is no longer open.');
    if (isAccepted) this.accept(connection);
    else this.end(connection, 'connection_declined');
  }

  remove(userId: string, id: string): void {
    const connection = this.connections.get(id);
    // Either side may do this, and an open request counts too, so the asker can withdraw it this
    // way.
    if (!connection || ![connection.from, connection.to].includes(userId)) refuse(404, 'Connection not found');
    this.end(connection, 'connection_removed');
  }

  private accept(connection: Connection): void {
    // Makes repeated calls harmless: both sides are told of the acceptance only once.
    if (connection.isAccepted) return;
    connection.isAccepted = true;
    this.connections.set(connection.id, connection);
    for (const userId of [connection.from, connection.to]) {
      const other = accountsOf(this.service).byId(this.otherOf(connection, userId));
      this.tell(userId, 'connection_accepted', { id: connection.id, other_username: other?.username });
    }
  }

  private end({ id, from, to }: Connection, type: string): void {
    // Nothing of the record remains, so the status returns to "none" and either side may ask
    // again. Both are told, including the one who acted.
    this.connections.delete(id);
    for (const userId of [from, to]) this.tell(userId, type, { id });
  }

  private tell(userId: string, type: string, data: Record<string, unknown>): void {
    this.service.streams.send('user', userId, type, data);
  }

  /**
   * Expects the user to be one of the two; for anybody else it would give the asker.
   */
  private otherOf = ({ from, to }: Connection, userId: string): string => (from === userId ? to : from);

  private between(userId: string, otherId: string): Connection | undefined {
    return this.connections
      .all()
      .find(({ from, to }) => (from === userId && to === otherId) || (from === otherId && to === userId));
  }

  private entries(userId: string, fits: (connection: Connection) => boolean) {
    return this.connections.all().flatMap((connection) => {
      const { id, from, to, message } = connection;
      if (![from, to].includes(userId) || !fits(connection)) return [];
      const other = accountsOf(this.service).byId(this.otherOf(connection, userId));
      // A connection whose other account no longer exists is left out of the lists, though its
      // record stays.
      return other ? [{ id, other, message }] : [];
    });
  }
}

export const connectionsOf = areaState((service) => new Connections(service));
