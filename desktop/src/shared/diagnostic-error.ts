/** What a report may say of an error: its class, its code, places in our own code; never its message. */
import { readNetworkCauses, safeNetworkCauses } from '../../../shared/diagnostics/network-error';
import type { SafeErrorDetails, UiDiagnosticReport } from './types';

/**
 * A class not listed here is told as 'Error', since a name can be set to any text.
 */
const ERROR_NAMES = [
  'Error',
  'TypeError',
  'RangeError',
  'SyntaxError',
  'TimeoutError',
  'AbortError',
  'AggregateError',
  'ReferenceError',
  'URIError',
  'EvalError',
];
const PAGE_EVENTS = ['react_error', 'unhandled_error', 'unhandled_rejection', 'handled_error', 'console_error'];

/**
 * One to 64 characters, the first a capital letter.
 */
const CODE = /^[A-Z][A-Z0-9_]{0,63}$/;
const PLACE = String.raw`[\w./@+-]+:\d+:\d+`;
/** The build's folders are looked for first: a checkout may itself lie below somebody's "src". */
const FRAMES = ['dist/(?:main|ui|bridge)', '(?:src|node_modules|assets)'].map(
  (folder) => new RegExp(String.raw`\b(${folder}/${PLACE})\)?$`),
);
/**
 * Anchored at the start too, unlike `FRAMES`: the page has to send places already cut to these
 * folders, and a full path is refused.
 */
const PAGE_FRAME = new RegExp(`^(?:dist/ui|src/ui|node_modules|assets)/${PLACE}$`);
const SOURCE = /^desktop\/src\/[\w./-]+:\d+$/;

const MAX_STACK = 16_384;
const MAX_FRAMES = 8;
const MAX_TEXT = 240;

type Fields = Record<string, unknown>;

const fieldsOf = (value: unknown): Fields => (typeof value === 'object' && value !== null ? (value as Fields) : {});

/** Never fails, whatever was thrown. */
export function safeErrorDetails(error: unknown): SafeErrorDetails {
  // Reading a property can run a getter or proxy that throws, so all reads stay inside the `try`.
  try {
    const fields = fieldsOf(error);
    const details: SafeErrorDetails = {
      name: ERROR_NAMES.includes(fields.name as string) ? (fields.name as string) : 'Error',
    };
    // The cause comes first, as `fetch` wraps the system's error in a general TypeError. If the
    // cause has a code that fails `CODE`, the error's own code is not tried.
    const code = fieldsOf(fields.cause).code ?? fields.code;
    if (typeof code === 'string' && CODE.test(code)) details.code = code;
    const frames = stackFrames(fields.stack);
    if (frames.length > 0) details.frames = frames;
    const causes = safeNetworkCauses(error);
    if (causes.length > 0) details.network_causes = causes;
    return details;
  } catch {
    return { name: 'Error' };
  }
}

function stackFrames(stack: unknown): string[] {
  if (typeof stack !== 'string') return [];
  // The first line is skipped because it holds class and message. The limit of eight applies after
  // filtering, so frames from elsewhere use up no room.
  return stack
    .slice(0, MAX_STACK)
    .split('\n')
    .slice(1)
    .map((line) => FRAMES.map((pattern) => pattern.exec(line)?.[1]).find(Boolean))
    .filter((place): place is string => place !== undefined && place.length <= MAX_TEXT)
    .slice(0, MAX_FRAMES);
}

/** Vets a report of the page; null when it is none of the page's own kinds. */
export function readUiDiagnostic(value: unknown): { event: string; details: UiDiagnosticDetails } | null {
  const report = fieldsOf(value);
  if (!PAGE_EVENTS.includes(report.event as string)) return null;
  // Only name and code are handed on; frames go through the stricter `PAGE_FRAME` and are set even
  // when empty.
  const details: UiDiagnosticDetails = {
    ...safeErrorDetails({ name: report.name, code: report.code }),
    frames: Array.isArray(report.frames)
      ? report.frames
          .filter((frame) => typeof frame === 'string' && frame.length <= MAX_TEXT && PAGE_FRAME.test(frame))
          .slice(0, MAX_FRAMES)
      : [],
  };
  // Replaces the causes that `safeErrorDetails` derived from the code alone.
  if (Array.isArray(report.network_causes)) details.network_causes = readNetworkCauses(report.network_causes);
  if (typeof report.source === 'string' && SOURCE.test(report.source))
    details.source = report.source.slice(0, MAX_TEXT);
  const status = report.status as number;
  // `isInteger` is false for anything but a number, which makes up for the cast above.
  if (Number.isInteger(status) && status >= 100 && status <= 599) details.status = status;
  return { event: report.event as string, details };
}

export type UiDiagnosticDetails = Omit<UiDiagnosticReport, 'event'>;
