import { readBody, refuse, textOf } from '../answers';
import type { Table } from '../data-file';
import type { App, Service } from '../service';

const NOTHING_ALLOWED = { general_permissions: false, work_permissions: false, wallet_setup: false };
type Permissions = typeof NOTHING_ALLOWED;

export function register(app: App, service: Service): void {
  const permissions: Table<Permissions> = service.data.table('device-permissions');
  const keyOf = (userId: string, device: string) => `${userId} ${device}`;

  app.post('/api/user/devices/register', (c) => c.json({ registered: true }));
  app.get('/api/user/devices', (c) => c.json({ devices: [] }));

  app.get('/api/user/devices/oauth/:id/permissions', (c) =>
    c.json(permissions.get(keyOf(c.var.userId, c.req.param('id'))) ?? NOTHING_ALLOWED),
  );

  app.patch('/api/user/devices/oauth/:id/permissions', async (c) => {
    const { permission, enabled } = await readBody(c);
    const name = textOf(permission);
    if (!(name in NOTHING_ALLOWED) || typeof enabled !== 'boolean') refuse(422, 'Unknown permission.');
    const key = keyOf(c.var.userId, c.req.param('id'));
    return c.json(permissions.set(key, { ...NOTHING_ALLOWED, ...permissions.get(key), [name]: enabled }));
  });
}
