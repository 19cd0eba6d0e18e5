/** Puts the service together: every file of `routes/` registers its own requests. */
import { type Context, Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { bearerToken, refuse } from './answers';
import { failOnRequest, failuresOf } from './failures';
import { receivedOf, recordRequest } from './received';
import type { App, Env, Service } from './service';
import { accountsOf } from './state/accounts';
import { deviceOf, devicesOf } from './state/devices';

/**
 * With `eager`, these are the loaded modules and not functions that load them, so `createApp` can
 * stay synchronous. The second pattern keeps tests out, which have no `register` to call.
 */
const areas = import.meta.glob<{ register: (app: App, service: Service) => void }>(
  ['./routes/*.ts', '!./routes/*.test.ts'],
  { eager: true },
);

export function createApp(service: Service, registerMore?: (app: App) => void): App {
  const app: App = new Hono<Env>();
  // Hono runs middleware in the order of registration: a request passes the recorder before a
  // failure switch can answer it, and both come before the sign-in check.
  app.use(recordRequest(receivedOf(service)));
  app.use(failOnRequest(failuresOf(service)));
  app.use('/api/*', async (c, next) => {
    // `signedIn` throws when it refuses, so `next` is not reached and the routes behind it can
    // count on `userId` and `sessionId`.
    if (!c.req.path.startsWith('/api/public/')) signedIn(c, service);
    return next();
  });
  for (const area of Object.values(areas)) area.register(app, service);
  registerMore?.(app);
  app.notFound((c) => {
    service.print(`Nothing answers ${c.req.method} ${c.req.path}`);
    return c.json({ detail: 'Not found' }, 404);
  });
  app.onError((error, c) => {
    // What `refuse` throws carries its finished response. Other errors are printed with their
    // stack, while the client sees only a plain 500.
    if (error instanceof HTTPException) return error.getResponse();
    service.print(`${c.req.method} ${c.req.path} failed: ${error.stack}`);
    return c.json({ detail: 'The service has a problem.' }, 500);
  });
  return app;
}

function signedIn(c: Context<Env>, service: Service): void {
  const token = bearerToken(c);
  if (!token) refuse(401, 'Authentication required. Please sign in.');
  const claims = accountsOf(service).check(token);
  // Not "Authentication required": that text tells an application to give up instead of refreshing its token.
  if (!claims) refuse(401, 'The access token is no longer valid.');
  if (claims.resetOnly) refuse(403, 'Set a new password first.');
  c.set('userId', claims.sub);
  c.set('sessionId', claims.session_id);
  const device = deviceOf((name) => c.req.header(name));
  devicesOf(service).noteUse(claims.sub, claims.session_id, device);
}
