/** Computers, apps and sign-ins that are connected to the user's account. */
import { formatCount } from '../../../lib/format';
import { apiJson } from '../../../services/api-client';

export interface UserDevice {
  /** What it is and its key: "oauth:<key>", "machine:<key>", "installation:<key>" or another kind of sign-in. */
  id: string;
  /**
   * Chooses the wording in `revocationOf`, while the path to delete is chosen by the start of
   * `id`. A new kind may need a change in both places.
   */
  kind: string;
  /** What it is called. */
  connection: string;
  device_model?: string | null;
  platform?: string | null;
  city?: string | null;
  country_code?: string | null;
  connected_at: string;
  last_active_at: string;
  /** This application itself. */
  is_current: boolean;
  /** How many older sign-ins an entry stands for. */
  session_count?: number;
}

const PATH = '/api/user/devices';
/**
 * From the start of an id to its part of the path. Starts that are not listed fall back to
 * `sessions`.
 */
const REVOKE_PLACES = new Map([
  ['oauth', 'oauth'],
  ['machine', 'machines'],
  ['installation', 'installations'],
]);

export async function fetchDevices(signal: AbortSignal): Promise<UserDevice[]> {
  const { devices } = await apiJson<{ devices: UserDevice[] }>(PATH, { signal });
  return devices;
}

/**
 * The older sign-ins are revoked together, so their path carries no key.
 */
export function deviceRevokePath({ id }: Pick<UserDevice, 'id'>): string {
  const [prefix = ''] = id.split(':', 1);
  if (prefix === 'legacy') return `${PATH}/legacy-sessions`;
  // Cuts at the first colon only, as a key may hold more of them: "session:one:two" has a start of
  // 7 characters, the key begins at 8, and "one:two" is encoded as "one%3Atwo".
  return `${PATH}/${REVOKE_PLACES.get(prefix) ?? 'sessions'}/${encodeURIComponent(id.slice(prefix.length + 1))}`;
}

export const revokeDevice = (device: UserDevice): Promise<unknown> =>
  apiJson(deviceRevokePath(device), { method: 'DELETE' });

export function formatDeviceTime(time: string): string {
  const date = new Date(time);
  // Without this check an unreadable time would be shown as "Invalid Date".
  if (Number.isNaN(date.getTime())) return '—';
  return date.toLocaleString('en-GB', {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

/**
 * Leaves out what is null, missing or empty, so that no separator is left standing alone.
 */
const detailsOf = ({ device_model, platform }: UserDevice) => [device_model, platform].filter(Boolean);

export const deviceDetails = (device: UserDevice): string => detailsOf(device).join(' · ');

/**
 * The name for use within a sentence: "Laptop" on "Linux" without a model gives "Laptop (Linux)",
 * and without both just "Laptop".
 */
export function deviceLabel(device: UserDevice): string {
  const details = detailsOf(device).join(', ');
  return details ? `${device.connection} (${details})` : device.connection;
}

/**
 * With one part missing the other stands alone, without a comma; with neither there is a dash.
 */
export const deviceLocation = ({ city, country_code }: UserDevice): string =>
  [city, country_code].filter(Boolean).join(', ') || '—';

/** What taking away its access is called, asked and explained. */
export function revocationOf(device: UserDevice): { action: string; title: string; text: string } {
  const name = deviceLabel(device);
  // Matters to the older sign-ins alone. A count of 1 gives "is", and others, 0 among them, give
  // "are".
  const count = device.session_count ?? 0;
  switch (device.kind) {
    case 'machine_credential':
      return {
        action: 'Disconnect',
        title: 'Disconnect bridge?',
        text: `${name} will need device authorization before it can reconnect.`,
      };
    case 'oauth_connection':
      return {
        action: 'Disconnect',
        title: 'Disconnect app?',
        text: `${name} will no longer have access to your Kavu account.`,
      };
    case 'legacy_sessions':
      return {
        action: 'Sign out',
        title: 'Sign out device?',
        text: `Sign out ${formatCount(count, 'older Kavu session')} that ${count === 1 ? 'is' : 'are'} not linked to a registered device.`,
      };
    default:
      return { action: 'Sign out', title: 'Sign out device?', text: `${name} will need to sign in again.` };
  }
}
