import type { App } from '../service';

export function register(app: App): void {
  app.get('/api/contacts', (c) => c.json([]));
  app.get('/api/connections', (c) => c.json({ connections: [] }));
  app.get('/api/connections/pending', (c) => c.json([]));
  app.get('/api/connections/sent', (c) => c.json([]));
  app.get('/api/connections/pending-count', (c) => c.json({ count: 0 }));
}
