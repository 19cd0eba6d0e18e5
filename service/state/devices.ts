/** The computers and programs that are connected to an account. */
import { createHash, randomBytes } from 'node:crypto';
import { groupBy } from '../../desktop/src/shared/group-by';
import type { Table } from '../data-file';
import { areaState, newId, nowText, type Service } from '../service';
import { accountsOf } from './accounts';

/** One installation of the application; its sign-ins name it. */
interface Installation {
  key: string;
  platform: string;
  device_model: string;
  connected_at: string;
}

/** A program that has a credential of its own. */
export interface Connection {
  /**
   * Made by newId, so two connections of the same kind and name stay apart. A machine credential
   * refers to its connection by this key.
   */
  key: string;
  kind: 'oauth_connection' | 'machine_credential';
  name: string;
  connected_at: string;
}

/** A connection's place in the API, which is also the beginning of its device id. */
export const CONNECTION_PREFIXES = { oauth_connection: 'oauth', machine_credential: 'machine' } as const;

type Device = Pick<Installation, 'key' | 'platform' | 'device_model'>;

/** What a request says of the installation that sends it. */
export function deviceOf(header: (name: string) => string | undefined): Device | undefined {
  const key = header('x-kavu-installation-id');
  if (!key) return undefined;
  const model = header('x-kavu-device-model') ?? '';
  // decodeURIComponent throws on a percent sign that two hex digits don't follow, so a model with
  // one is taken as it was sent: "My%20Laptop" becomes "My Laptop", while "100% Laptop" stays as
  // it is.
  const device_model = /%(?![0-9a-f]{2})/i.test(model) ? model : decodeURIComponent(model);
  return { key, platform: header('x-kavu-device-platform') ?? '', device_model };
}

/**
 * The credentials table is keyed by this hash and doesn't hold the token. The same token gives the
 * same hash, which is how machineOf finds it again.
 */
const hashOf = (token: string): string => createHash('sha256').update(token).digest('hex');

/**
 * Installations have one record for each user and installation, connections one list for each
 * user, and credentials lead from a token's hash to a connection in such a list. Sign-ins
 * themselves are kept by the accounts; list joins them with what is here.
 */
class Devices {
  private readonly installations: Table<Installation>;
  private readonly connections: Table<Connection[]>;
  private readonly credentials: Table<{ userId: string; key: string }>;
  /**
   * By session id, and only in memory: after a restart, list falls back to the start of a session
   * until it is used again.
   */
  private readonly lastActive = new Map<string, string>();

  constructor(private readonly service: Service) {
    this.installations = service.data.table('installations');
    this.connections = service.data.table('device-connections');
    this.credentials = service.data.table('machine-credentials');
  }

  /** A sign-in was used, by an installation when it says so. */
  noteUse(userId: string, sessionId: string, device?: Device): void {
    this.lastActive.set(sessionId, nowText());
    if (!device) return;
    // The user is part of the key, so one installation that two accounts use has a record for
    // each. list must build the same text to find it.
    const key = `${userId} ${device.key}`;
    const known = this.installations.get(key);
    // A request without a model doesn't wipe out the one that is already known.
    const device_model = device.device_model || known?.device_model || '';
    if (!known || known.device_model !== device_model) {
      // The order of the spreads matters: a known connected_at replaces the new one, so the first
      // connection keeps its time, and device_model comes last because the one in device may be
      // empty.
      this.installations.set(key, { connected_at: nowText(), ...known, ...device, device_model });
    }
    // From here on the session names its installation, and list groups by that name.
    accountsOf(this.service).nameInstallation(sessionId, device.key);
  }

  connect(userId: string, fields: Pick<Connection, 'kind' | 'name'>): Connection {
    const connection = { key: newId('connection'), connected_at: nowText(), ...fields };
    this.connections.push(userId, connection);
    return connection;
  }

  connectionsOf(userId: string): Connection[] {
    return this.connections.get(userId) ?? [];
  }

  /** A connection that signs in by itself, with a credential that opens nothing but what a machine needs. */
  connectMachine(userId: string, name: string): string {
    const { key } = this.connect(userId, { kind: 'machine_credential', name });
    // 32 random bytes make 43 characters of text. The caller gets them this once; afterwards only
    // the hash is left.
    const token = randomBytes(32).toString('base64url');
    this.credentials.set(hashOf(token), { userId, key });
    return token;
  }

  machineOf(token: string): { userId: string; key: string } | undefined {
    const found = this.credentials.get(hashOf(token));
    // disconnect takes away the connection but leaves the credential's record, so a token counts
    // only while its connection is still in the user's list.
    return found && this.connectionsOf(found.userId).some(({ key }) => key === found.key) ? found : undefined;
  }

  disconnect(userId: string, key: string): boolean {
    const known = this.connectionsOf(userId);
    const left = known.filter((connection) => connection.key !== key);
    this.connections.set(userId, left);
    // False when the user has no connection with this key; the list is then written back with the
    // same entries.
    return left.length < known.length;
  }

  /** As the API lists them; sign-ins that name no installation are told of together. */
  list(userId: string, sessionId: string): Record<string, unknown>[] {
    const sessions = accountsOf(this.service).sessionsOf(userId);
    // With s1 and s2 on installation A, and s3 and s4 on none, a request from s3 gives three
    // groups: "installation:A", "session:s3" and "legacy:sessions" with s4 in it.
    const byInstallation = groupBy(sessions, ({ id, installation }) =>
      installation ? `installation:${installation}` : id === sessionId ? `session:${id}` : 'legacy:sessions',
    );
    const signedIn = [...byInstallation].map(([id, own]) => {
      // The sessions of a group share their installation, so the first one speaks for all. The key
      // is left out of the answer, and where nothing is found the spread below adds nothing. A
      // found record's connected_at replaces the one taken from the sessions.
      const { key: _, ...installation } = this.installations.get(`${userId} ${own[0]?.installation}`) ?? { key: '' };
      const isLegacy = id === 'legacy:sessions';
      const startedAt = own.map((session) => session.startedAt ?? '').sort();
      return {
        id,
        kind: isLegacy ? 'legacy_sessions' : (id.split(':')[0] ?? ''),
        connection: isLegacy ? 'Older sign-ins' : 'Kavu',
        connected_at: startedAt[0],
        last_active_at: own
          .map((one) => this.lastActive.get(one.id) ?? one.startedAt ?? '')
          .sort()
          .at(-1),
        ...installation,
        is_current: own.some((one) => one.id === sessionId),
        session_count: own.length,
      };
    });
    // A connection has no sessions and its use isn't noted here, so the time it was connected also
    // stands as its last activity.
    const connected = this.connectionsOf(userId).map(({ key, kind, name, connected_at }) => ({
      id: `${CONNECTION_PREFIXES[kind]}:${key}`,
      kind,
      connection: name,
      connected_at,
      last_active_at: connected_at,
      is_current: false,
      session_count: 0,
    }));
    return [...signedIn, ...connected];
  }
}

export const devicesOf = areaState((service) => new Devices(service));
