/** Every file request of the page, every change of address and the headers of responses pass through here. */
import type { Protocol } from 'devtools-protocol';
import { reportHandled } from '../shared/report-handled';
import { responseHeaders, servedFrame } from './bridge';
import type { DevtoolsSession } from './devtools';
import { interfaceFile, readInterfaceFile } from './interface-files';
import { openOutside } from './open-outside';
import { failureDocument, frameFailure } from './refused-frames';

/** What the main frame may show: one file of a folder, or everything of one server. */
export interface AllowedPages {
  folder: string | null;
  isOwn: (url: URL) => boolean;
}

type Paused = Protocol.Fetch.RequestPausedEvent;

export const PAUSED_REQUESTS: Protocol.Fetch.RequestPattern[] = [
  { urlPattern: 'file://*' },
  { urlPattern: '*', resourceType: 'Document' },
  { urlPattern: 'http://localhost:*', requestStage: 'Response' },
];

/** No request is answered before `prepared`: a document must find all that is to run before its own scripts. */
export function answerRequests(
  session: DevtoolsSession,
  mainFrameId: string,
  prepared: Promise<unknown>,
  allowed: () => AllowedPages,
): void {
  const answer = async (paused: Paused) => {
    await prepared;
    const isResponse = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
    if (isResponse) await passResponse(session, paused, mainFrameId);
    else await answerRequest(session, paused, mainFrameId, allowed());
  };
  session.on('Fetch.requestPaused', (paused) => {
    // A request that its page has left meanwhile can no longer be answered.
    answer(paused).catch((error) => reportHandled(error));
  });
}

async function passResponse(session: DevtoolsSession, paused: Paused, mainFrameId: string): Promise<void> {
  const { requestId, request, responseStatusCode, responseHeaders: received = [] } = paused;
  const failure = isOtherFrame(paused, mainFrameId) && frameFailure(paused);
  if (failure) {
    const headers = { 'Content-Type': 'text/html; charset=utf-8' };
    return session.send('Fetch.fulfillRequest', fulfilled(requestId, headers, Buffer.from(failureDocument(failure))));
  }
  if (responseStatusCode === undefined) return session.send('Fetch.continueRequest', { requestId });
  const own = responseHeaders(request.url);
  const replaced = new Set(Object.keys(own).map((name) => name.toLowerCase()));
  return session.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: [...received.filter(({ name }) => !replaced.has(name.toLowerCase())), ...headerList(own)],
  });
}

const isOtherFrame = ({ resourceType, frameId }: Paused, mainFrameId: string): boolean =>
  resourceType === 'Document' && frameId !== mainFrameId;

async function answerRequest(
  session: DevtoolsSession,
  paused: Paused,
  mainFrameId: string,
  { folder, isOwn }: AllowedPages,
): Promise<void> {
  const { requestId, request, resourceType, frameId } = paused;
  const url = new URL(request.url);
  if (resourceType === 'Document' && frameId === mainFrameId && !isOwn(url)) {
    openOutside(url.href);
    return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }
  const frame = servedFrame(url.href);
  if (frame) {
    const headers = { 'Content-Type': 'text/html; charset=utf-8', ...frame.headers };
    return session.send('Fetch.fulfillRequest', fulfilled(requestId, headers, Buffer.from(frame.html)));
  }
  if (url.protocol !== 'file:') {
    const interceptResponse = isOtherFrame(paused, mainFrameId);
    return session.send('Fetch.continueRequest', { requestId, interceptResponse });
  }
  try {
    const path = folder && interfaceFile(folder, url);
    if (!path) return await session.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' });
    // Only a document carries the page's policy. The rest the browser reads quicker than we could hand it over.
    if (resourceType !== 'Document') return await session.send('Fetch.continueRequest', { requestId });
    const file = await readInterfaceFile(path);
    const headers = { 'Content-Type': file.type, ...responseHeaders(url.href) };
    return await session.send('Fetch.fulfillRequest', fulfilled(requestId, headers, file.content));
  } catch (error) {
    reportHandled(error);
    // The browser finds the same fault, and has the right name for it.
    return session.send('Fetch.continueRequest', { requestId });
  }
}

const fulfilled = (requestId: string, headers: Record<string, string>, content: Buffer) => ({
  requestId,
  responseCode: 200,
  responseHeaders: headerList(headers),
  body: content.toString('base64'),
});

const headerList = (headers: Record<string, string>) =>
  Object.entries(headers).map(([name, value]) => ({ name, value }));
