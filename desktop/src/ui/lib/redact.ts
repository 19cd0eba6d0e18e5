/**
 * Addresses without their passwords. What could be the host always stays: an "@" behind the path names none, however
 * much the rest looks like a user and a password.
 */
const withoutPassword = (address: string): string => address.replace(IN_HOST_PART, '$1@').replace(UNESCAPED, '$1@');

/**
 * Behind an "@" a comma parts hosts: what stands before it is one of them. Behind a port ";" begins the settings. For a
 * browser "\" ends the host as "/" does.
 */
const IN_HOST_PART = /^([^/]*\/\/[^/?#:]*):(?!\d+;)[^/\\?#@]*(?:@[^/\\?#@,]*)*@/;
/** A password may hold "#", "/" and "?" as they are. It is told from a host's port by what isn't a digit. */
const UNESCAPED = /^([^/]*\/\/[^/?#:@[]*):(?!\d*(?:[/\\?#,;]|$))[^@]*@/;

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
