import type { App } from '../service';

export function register(app: App): void {
  app.get('/api/a2a/conversations', (c) => c.json({ conversations: [] }));
  app.get('/api/a2a/pending-count', (c) => c.json({ count: 0 }));
  app.get('/api/a2a/work', (c) => c.json({ items: [], next_cursor: null, total: 0 }));
  app.get('/api/a2a/conversations/:id/contract', (c) =>
    c.json({
      ref: c.req.query('ref') ?? '',
      filename: 'contract.md',
      content: '# Contract\n\nTwelve icons, light and dark, by the end of June.\n\n**Price:** EUR 480.00',
    }),
  );
}
