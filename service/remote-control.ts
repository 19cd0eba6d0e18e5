/** The control functions over HTTP: `POST /_control/<name>` with the list of arguments as JSON. */
import { refuse } from './answers';
import type { ServiceControl } from './control';
import type { App } from './service';

export function serveControl(app: App, control: ServiceControl): void {
  app.post('/_control/:name', async (c) => {
    // A page of another origin can't send this type without asking first, and nobody answers it.
    if (c.req.header('content-type') !== 'application/json') refuse(415, 'Send JSON.');
    const name = c.req.param('name');
    if (!Object.hasOwn(control, name)) refuse(404, `There is no control "${name}".`);
    const act = control[name as keyof ServiceControl] as (...values: unknown[]) => unknown;
    const result = await act(...((await c.req.json()) as unknown[]));
    return c.json({ result: typeof result === 'function' ? null : (result ?? null) });
  });
}
