/** What may be told about a network failure: codes and numbers of known sets, never an address or a text. */

/** How a name lookup can end, besides "ok", "timeout" and "other". */
export const DNS_OUTCOMES: readonly string[] = [
  'ENOTFOUND',
  'EAI_AGAIN',
  'EAI_FAIL',
  'ENODATA',
  'ESERVFAIL',
  'EREFUSED',
  'ETIMEOUT',
  'ECONNREFUSED',
  'ENETUNREACH',
  'EMFILE',
  'ENFILE',
  'ENOMEM',
];

const CAUSE_CODES = [
  ...DNS_OUTCOMES,
  'ECONNRESET',
  'ECONNABORTED',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'EPIPE',
  'ENOBUFS',
  'UND_ERR_SOCKET',
  'UND_ERR_CONNECT_TIMEOUT',
];
const SYSTEM_CALLS = ['getaddrinfo', 'getnameinfo', 'queryA', 'queryAaaa', 'connect', 'read', 'write'];
const DESCRIPTOR_ERRORS = ['EMFILE', 'ENFILE', 'EACCES', 'other'];

const MAX_CAUSES = 4;
const MAX_VISITED = 8;
const MAX_ERRNO = 65535;

export interface NetworkCause {
  code?: string;
  errno?: number;
  syscall?: string;
  /** The failing host was the service's own. */
  target?: 'kavu_api';
}

export interface DnsProbeResult {
  lookup: string;
  resolve4: string;
  elapsed_ms: number;
  open_fds?: number;
  fd_error?: string;
}

type Fields = Record<string, unknown>;

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

const oneOf = (allowed: readonly string[], value: unknown): value is string =>
  typeof value === 'string' && allowed.includes(value);

function vetCause(fields: Fields): NetworkCause | null {
  const cause: NetworkCause = {};
  if (oneOf(CAUSE_CODES, fields.code)) cause.code = fields.code;
  if (Number.isInteger(fields.errno) && Math.abs(fields.errno as number) <= MAX_ERRNO) {
    cause.errno = fields.errno as number;
  }
  if (oneOf(SYSTEM_CALLS, fields.syscall)) cause.syscall = fields.syscall;
  if (fields.target === 'kavu_api') cause.target = 'kavu_api';
  return Object.keys(cause).length > 0 ? cause : null;
}

let serviceHost = '';

/** Names the service's own host, so that a failure to reach it can be told from others without any address. */
export function setServiceHost(hostname: string): void {
  serviceHost = hostname;
}

/** Walks breadth-first through an error's causes and its aggregated errors. */
export function safeNetworkCauses(error: unknown): NetworkCause[] {
  const queue = [error];
  const causes: NetworkCause[] = [];
  const seen = new Set<unknown>();
  for (let visited = 0; visited < MAX_VISITED && visited < queue.length; visited += 1) {
    const current = queue[visited];
    if (!isObject(current) || seen.has(current)) continue;
    seen.add(current);
    const { code, errno, syscall, hostname, cause, errors } = current;
    const target = serviceHost && hostname === serviceHost ? 'kavu_api' : undefined;
    const vetted = vetCause({ code, errno, syscall, target });
    if (vetted) causes.push(vetted);
    queue.push(cause);
    if (Array.isArray(errors)) queue.push(...errors.slice(0, MAX_CAUSES));
  }
  return causes.slice(0, MAX_CAUSES);
}

/** Vets causes that came from elsewhere. */
export function readNetworkCauses(value: unknown): NetworkCause[] {
  if (!Array.isArray(value)) return [];
  return value
    .slice(0, MAX_CAUSES)
    .map((entry) => (isObject(entry) ? vetCause(entry) : null))
    .filter((cause) => cause !== null);
}

export function readDnsProbe(value: unknown): DnsProbeResult | undefined {
  if (!isObject(value)) return undefined;
  const outcome = (text: unknown) => (oneOf(['ok', 'timeout', ...DNS_OUTCOMES], text) ? text : 'other');
  const count = (number: unknown): number | undefined =>
    Number.isInteger(number) && (number as number) >= 0 ? (number as number) : undefined;
  const result: DnsProbeResult = {
    lookup: outcome(value.lookup),
    resolve4: outcome(value.resolve4),
    elapsed_ms: count(value.elapsed_ms) ?? 0,
  };
  const openDescriptors = count(value.open_fds);
  if (openDescriptors !== undefined) result.open_fds = openDescriptors;
  if (oneOf(DESCRIPTOR_ERRORS, value.fd_error)) result.fd_error = value.fd_error;
  return result;
}
