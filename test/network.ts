/** The way between the application and a service on this machine, for a test to interrupt. */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

export interface Network {
  /** Where the application finds the service. */
  url: string;
  /** Nothing more passes on the connections that are open now, and the application is not told. */
  loseConnections(): void;
  close(): void;
}

export async function startNetwork(serviceUrl: string): Promise<Network> {
  const open = new Map<Socket, Socket>();
  const server = createServer((near) => {
    const far = connect(Number(new URL(serviceUrl).port), '127.0.0.1');
    open.set(near, far);
    near.pipe(far).pipe(near);
    near.on('error', () => far.destroy()).on('close', () => open.delete(near));
    far.on('error', () => near.destroy());
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    loseConnections() {
      for (const [near, far] of open) {
        far.unpipe(near);
        near.unpipe(far);
        far.destroy();
      }
    },
    close() {
      for (const near of open.keys()) near.destroy();
      server.close();
    },
  };
}
