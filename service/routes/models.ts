import type { App } from '../service';

export function register(app: App): void {
  app.get('/api/user/credentials', (c) =>
    c.json({ credentials: [], platform_providers: [], platform_catalog: null, provider_model_defaults: {} }),
  );
  app.get('/api/user/llm-settings', (c) => c.json({ active_provider_id: null, role_overrides: {} }));
}
