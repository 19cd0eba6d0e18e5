/**
 * Addresses without their passwords.
 *
 * A password may hold "#", "/", "?" and "@" as they are, where a URL parser cuts the address in the wrong place and
 * shows the secret. So everything from the first ":" behind the "//" up to the last "@" goes.
 */
const withoutPassword = (address: string): string => address.replace(/^([^/]*\/\/[^:]*):.*@/s, '$1@');

export const redactUrlPassword = (url: string): string => withoutPassword(url).replace(/\/$/, '');

/**
 * Members that hold one address and nothing that runs. "database_query" and "curl" sound like it too, so the value must
 * begin as an address does.
 */
const ADDRESS_NAME = /ur[il]|dsn|database|connection/i;
const ADDRESS = /^\s*([a-z][\w+.-]*:)*\/\//i;
const WEB_ADDRESS = /^https?:/i;
/**
 * In any other text only what can be nothing but a password goes: no piece of a command, no host and no path may
 * vanish from what the user is asked to allow.
 */
const PLAIN_PASSWORD = /(\/\/[^\s/?#:@'"`]*):[^\s/?#@'"`$;&|<>()\\]+@/g;

/** A copy of a tool's parameters to be shown; `name` is the member that holds the value. */
export function redactSecrets(value: unknown, name = ''): unknown {
  if (typeof value === 'string') {
    const isAddress = ADDRESS_NAME.test(name) && ADDRESS.test(value) && !WEB_ADDRESS.test(value);
    return isAddress ? withoutPassword(value) : value.replace(PLAIN_PASSWORD, '$1@');
  }
  if (Array.isArray(value)) return value.map((entry) => redactSecrets(entry, name));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, redactSecrets(entry, key)]));
}
