import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

export type Mode = 'pass' | 'swallow' | 'refuse' | 'slow';
/** A way that can swallow all, refuse, or be slow. */
export async function startWay(serviceUrl: string) {
  const open = new Set<[Socket, Socket]>();
  let mode: Mode = 'pass';
  const port = Number(new URL(serviceUrl).port);
  const server = createServer((near) => {
    if (mode === 'refuse') return void near.resetAndDestroy();
    near.on('error', () => {});
    if (mode === 'swallow') {
      near.resume();
      return;
    }
    const far = connect(port, '127.0.0.1');
    const pair: [Socket, Socket] = [near, far];
    open.add(pair);
    const pass = (from: Socket, to: Socket) =>
      from.on('data', (data) => {
        if (mode === 'swallow' || dead.has(near)) return;
        if (mode === 'slow') {
          // Pausing keeps later chunks from overtaking this one. A chunk of 10,000 bytes waits 800
          // + 200 = 1000 ms.
          from.pause();
          setTimeout(
            () => {
              to.write(data);
              from.resume();
            },
            800 + data.length / 50,
          );
          return;
        }
        to.write(data);
      });
    pass(near, far);
    pass(far, near);
    near.on('close', () => {
      far.destroy();
      open.delete(pair);
    });
    far
      .on('error', () => near.destroy())
      .on('close', () => {
        // A near socket marked as dead gets no end here, so its peer still takes the connection
        // for open.
        if (!dead.has(near)) near.end();
      });
  }).listen(0, '127.0.0.1');
  const dead = new WeakSet<Socket>();
  await once(server, 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    set(next: Mode) {
      mode = next;
      if (next === 'refuse') for (const [near] of open) near.resetAndDestroy();
    },
    /** What is open now is dead for good and nobody is told. */
    killSilently() {
      for (const [near, far] of open) {
        dead.add(near);
        far.destroy();
      }
    },
    close() {
      for (const [near] of open) near.destroy();
      server.close();
    },
  };
}
