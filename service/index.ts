import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import type { ServiceControl } from './control';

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
  const app = new Hono();
  const server = createAdaptorServer({ fetch: app.fetch });
  await new Promise<void>((resolve) => server.listen(options.port ?? 0, '127.0.0.1', resolve));
  const address = server.address();
  const port = typeof address === 'object' && address ? address.port : 0;
  return {
    url: `http://127.0.0.1:${port}`,
    control: {} as ServiceControl,
    close: () => new Promise((resolve) => server.close(() => resolve())),
  };
}
