/** Small HTTP servers for this machine alone: sign-in callbacks and development tools. */
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { readAtMost } from './bounded-read';

const BODY_LIMIT = 64 * 1024;
/** What was asked before the end may still be answered for so long. */
const CLOSE_MS = 1000;

/** The whole request body as text; fails with "Request body is too large" beyond the limit. */
export async function readBoundedBody(request: IncomingMessage, limit = BODY_LIMIT): Promise<string> {
  return (await readAtMost(request, limit, 'Request body is too large')).toString('utf8');
}

/** Answers with JSON, or with the headers alone when there is no value. */
export function answerJson(
  response: ServerResponse,
  status: number,
  value?: unknown,
  headers: Record<string, string> = {},
): void {
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers });
  response.end(value === undefined ? undefined : JSON.stringify(value));
}

export interface LoopbackServer {
  readonly port: number;
  /** Takes no new connections and resolves when the accepted requests have been answered, or soon after. */
  close(): Promise<void>;
}

/** Listens on 127.0.0.1; port 0 lets the system choose one. Fails when the port is taken. */
export function listenOnLoopback(handler: RequestListener, port = 0): Promise<LoopbackServer> {
  const server = createServer(handler);
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject);
      resolve({
        port: (server.address() as AddressInfo).port,
        close: () =>
          new Promise((closed) => {
            server.close(() => closed());
            server.closeIdleConnections();
            // Browsers keep spare connections on which nothing is ever asked.
            setTimeout(() => server.closeAllConnections(), CLOSE_MS);
          }),
      });
    });
  });
}
