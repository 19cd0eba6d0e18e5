/**
 * A site may forbid other pages to show it, or not be reached at all. The browser then draws a face of its own into the
 * frame and tells the page nothing, so the frame gets a document that does.
 */
import type { Protocol } from 'devtools-protocol';
import { FRAME_FAILURE, type FrameFailure } from '../shared/frame-failure';

type Response = Pick<Protocol.Fetch.RequestPausedEvent, 'responseErrorReason' | 'responseHeaders'>;

export function frameFailure({ responseErrorReason, responseHeaders = [] }: Response): FrameFailure | undefined {
  // The frame has been left or has gone.
  if (responseErrorReason === 'Aborted') return undefined;
  if (responseErrorReason) return 'unreachable';
  const valuesOf = (wanted: string) =>
    responseHeaders.filter(({ name }) => name.toLowerCase() === wanted).map(({ value }) => value.toLowerCase());
  const ancestors = valuesOf('content-security-policy').filter((policy) => /(^|[;,])\s*frame-ancestors\s/.test(policy));
  // A page of files is no ancestor that any list names; where there is a list, the older header doesn't count.
  if (ancestors.length > 0) return 'refused';
  return valuesOf('x-frame-options').some((value) => /deny|sameorigin/.test(value)) ? 'refused' : undefined;
}

export const failureDocument = (failure: FrameFailure): string =>
  `<!doctype html><script>parent.postMessage({ ${FRAME_FAILURE}: '${failure}' }, '*')</script>`;
