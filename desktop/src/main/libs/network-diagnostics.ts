/** Looks closer when the service's host name cannot be resolved: is it the system's resolver or the network? */
import { lookup, Resolver } from 'node:dns/promises';
import { readdir } from 'node:fs/promises';
import { DNS_OUTCOMES, type DnsProbeResult, safeNetworkCauses } from '../../../../shared/diagnostics/network-error';
import type { NetworkCause } from '../../shared/types';
import { resolveBackendUrl } from '../backend-url';

const PROBE_INTERVAL_MS = 5 * 60_000;
const REPORT_AFTER_MS = 3_000;
/**
 * Bounds a try of the `Resolver` only. `lookup` takes no timeout, which is why the report has a
 * limit of its own.
 */
const QUERY_TIMEOUT_MS = 2_000;

/**
 * Folders that list this process's open descriptors; on other platforms the result has no count.
 */
const DESCRIPTOR_FOLDERS: Partial<Record<NodeJS.Platform, string>> = { darwin: '/dev/fd', linux: '/proc/self/fd' };

/** The probe runs beside its caller; `send` receives one result for each that was started. */
export function createDnsDiagnosticProbe(send: (result: DnsProbeResult) => void): (causes: NetworkCause[]) => void {
  let running = false;
  let nextAt = 0;
  // The pause runs from the start of a probe: one begun at 12:00 blocks others until 12:05, and
  // longer if its queries are still open then.
  return (causes) => {
    const isOurs = causes.some(({ code, target }) => code === 'ENOTFOUND' && target === 'kavu_api');
    if (running || Date.now() < nextAt || !isOurs) return;
    running = true;
    nextAt = Date.now() + PROBE_INTERVAL_MS;
    void probe(send).finally(() => {
      running = false;
    });
  };
}

/** Ends when both queries have, which may be after the result was sent. */
async function probe(send: (result: DnsProbeResult) => void): Promise<void> {
  const startedAt = Date.now();
  const host = new URL(resolveBackendUrl()).hostname;
  // Counted first, so that descriptors opened by the queries are not included.
  const descriptors = await countDescriptors();
  // Both begin as `timeout`, so a query still open when the report is sent reads correctly without
  // further work.
  const outcomes = { lookup: 'timeout', resolve4: 'timeout' };
  // Success and failure both end in a recorded outcome, so one failed query does not make
  // `Promise.all` finish before the other.
  const record = (query: keyof typeof outcomes, answer: Promise<unknown>) =>
    answer.then(
      () => {
        outcomes[query] = 'ok';
      },
      (error) => {
        outcomes[query] = outcomeOf(error);
      },
    );
  const resolver = new Resolver({ timeout: QUERY_TIMEOUT_MS, tries: 1 });
  const queries = Promise.all([record('lookup', lookup(host)), record('resolve4', resolver.resolve4(host))]);
  const report = () => send({ ...outcomes, elapsed_ms: Math.max(0, Date.now() - startedAt), ...descriptors });

  let reported = false;
  // The report copies the outcomes before the cancellation, which therefore cannot turn `timeout`
  // into an error code. `unref` keeps this timer from holding the process open.
  const limit = setTimeout(() => {
    reported = true;
    report();
    resolver.cancel();
  }, REPORT_AFTER_MS).unref();
  // Cancelling does not reach `lookup`, so this may last past the limit; `reported` then prevents
  // a second result.
  await queries;
  clearTimeout(limit);
  if (!reported) report();
}

/**
 * Codes outside the agreed list are sent as `other`, so no unexpected text gets into the result.
 */
function outcomeOf(error: unknown): string {
  const code = safeNetworkCauses(error).find((cause) => cause.code)?.code;
  return code && DNS_OUTCOMES.includes(code) ? code : 'other';
}

async function countDescriptors(): Promise<Pick<DnsProbeResult, 'open_fds' | 'fd_error'>> {
  const folder = DESCRIPTOR_FOLDERS[process.platform];
  if (!folder) return {};
  try {
    return { open_fds: (await readdir(folder)).length };
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    // Reading the folder needs a descriptor itself, so a process that has run out shows up here as
    // EMFILE.
    return { fd_error: ['EMFILE', 'ENFILE', 'EACCES'].includes(code) ? code : 'other' };
  }
}
