import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { createApp } from './app';
import type { ServiceControl } from './control';
import { DataFile } from './data-file';
import { EventStreams } from './event-streams';
import { serveControl } from './remote-control';
import { scheduleClockOf } from './schedule-clock';
import type { App, Service } from './service';
import { createControl } from './service-control';
import { turnsOf } from './turns';

export type * from './control';

export interface ServiceOptions {
  /** 0, the default, takes any free port. */
  port?: number;
  /** Life of an access token. Default one hour. */
  tokenLifeSeconds?: number;
  /** Prints nothing, not even codes. */
  quiet?: boolean;
  /** Keeps accounts and threads over a restart. Without it all is forgotten at the end. */
  dataFile?: string;
  /** How fast the agent writes: 1 as a person likes to read, 0 at once. Default 1. */
  pace?: number;
  /** Opens `/_control/*`, which does over HTTP what `control` does. Only for tests and development. */
  openControl?: boolean;
}

export interface LocalService {
  url: string;
  control: ServiceControl;
  close(): Promise<void>;
}

export async function startService(options: ServiceOptions = {}): Promise<LocalService> {
  let app: App | undefined;
  const server = createAdaptorServer({
    fetch: (request, env) => app?.fetch(request, env) ?? new Response(null, { status: 503 }),
  });
  const listen = (port: number) =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, '127.0.0.1', () => {
        server.off('error', reject);
        resolve();
      });
    });
  const stopListening = () =>
    new Promise<void>((resolve) => {
      server.close(() => resolve());
      if ('closeAllConnections' in server) server.closeAllConnections();
    });

  // The port comes first: a second service fails on it before it touches the first one's data.
  await listen(options.port ?? 0);
  const { port } = server.address() as AddressInfo;
  const service: Service = {
    settings: {
      tokenLifeSeconds: options.tokenLifeSeconds ?? 3600,
      pace: options.pace ?? 1,
    },
    data: new DataFile(options.dataFile),
    streams: new EventStreams(),
    print: (text) => {
      if (!options.quiet) console.log(text);
    },
  };
  const control = createControl(service, { goDown: stopListening, comeBack: () => listen(port) });
  app = createApp(service, options.openControl ? (made) => serveControl(made, control) : undefined);
  return {
    url: `http://127.0.0.1:${port}`,
    control,
    close: async () => {
      if (server.listening) await stopListening();
      scheduleClockOf(service).close();
      service.data.close();
      turnsOf(service).close();
    },
  };
}
