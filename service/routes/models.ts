/*
 * Stores which model providers a user has set up and which models the roles use, and tries out a
 * provider on request. The credential and settings routes work on one provider store, with the
 * user's id in each call. The test stands apart from it: address and key come from the request, go
 * to a single outgoing call, and nothing is saved.
 */
import { Agent, fetch as fetchWith } from 'undici';
import { asPlainObject, isPlainObject, stringOrNull } from '../../desktop/src/shared/values';
import { type Body, readBody, refuse, required, textOf } from '../answers';
import type { App, Service } from '../service';
import {
  modelProvidersOf,
  PLATFORM_CATALOG,
  PLATFORM_PROVIDERS,
  PROVIDER_MODEL_DEFAULTS,
} from '../state/model-providers';

const TEST_MS = 10_000;

export function register(app: App, service: Service): void {
  const providers = modelProvidersOf(service);

  // The fields that can be changed later, read alike for a new and a changed credential. Both are
  // set each time, so a PATCH replaces them as a whole and doesn't merge extra_config.
  const openFields = (body: Body) => ({
    base_url: stringOrNull(body.base_url),
    extra_config: asPlainObject(body.extra_config) ?? {},
  });

  app.get('/api/user/credentials', (c) =>
    c.json({
      credentials: providers.of(c.var.userId),
      platform_providers: PLATFORM_PROVIDERS,
      platform_catalog: PLATFORM_CATALOG,
      provider_model_defaults: PROVIDER_MODEL_DEFAULTS,
    }),
  );

  app.post('/api/user/credentials', async (c) => {
    const body = await readBody(c);
    // A body without a key is refused before anything is saved. The key itself isn't handed to the
    // store, only the note that there is one.
    required(body, 'api_key');
    providers.save(c.var.userId, {
      provider_id: required(body, 'provider_id'),
      provider_type: required(body, 'provider_type'),
      ...openFields(body),
      hasApiKey: true,
    });
    return c.json({ saved: true });
  });

  app.patch('/api/user/credentials/:id', async (c) => {
    const known = providers.find(c.var.userId, c.req.param('id')) ?? refuse(404, 'This credential no longer exists.');
    // The order of the spreads matters: the stored entry comes first, so its provider and type
    // stay and only the open fields are replaced.
    providers.save(c.var.userId, { ...known, ...openFields(await readBody(c)) });
    return c.json({ saved: true });
  });

  app.delete('/api/user/credentials/:id', (c) => {
    if (!providers.find(c.var.userId, c.req.param('id'))) refuse(404, 'This credential no longer exists.');
    providers.remove(c.var.userId, c.req.param('id'));
    return c.json({ deleted: true });
  });

  app.post('/api/user/credentials/test', async (c) => {
    const body = await readBody(c);
    const extra = asPlainObject(body.extra_config) ?? {};
    // base_url wins; the Azure endpoint from the extra settings is used only when it is empty.
    const address = textOf(body.base_url) || textOf(extra.azureEndpoint);
    if (!address) {
      return c.json({ ok: false, error: 'The local service can only test a provider whose address is given.' });
    }
    // Certificates are checked unless verifySsl is exactly false. A failed test is still a normal
    // answer, with ok set to false and the reason.
    const error = await tryProvider(address, required(body, 'api_key'), extra.verifySsl !== false);
    return c.json(error ? { ok: false, error } : { ok: true });
  });

  app.get('/api/user/llm-settings', (c) => c.json(providers.settingsOf(c.var.userId)));

  app.post('/api/user/llm-settings', async (c) => {
    const { active_provider_id, role_overrides } = await readBody(c);
    // Checked because the overrides are saved as a whole, in place of the earlier ones.
    if (!isPlainObject(role_overrides)) refuse(422, 'The models by role are missing.');
    const settings = { active_provider_id: stringOrNull(active_provider_id), role_overrides };
    return c.json(providers.saveSettings(c.var.userId, settings));
  });
}

/** Asks for the provider's list of models, which needs the key and costs nothing; gives what is wrong. */
async function tryProvider(address: string, key: string, verifies: boolean): Promise<string | undefined> {
  if (!/^https?:\/\//.test(address)) return 'The address must begin with https:// or http://.';
  // Whether certificates are checked is set on the connection, so each test gets a dispatcher of
  // its own and other requests aren't affected.
  const dispatcher = new Agent({ connect: { rejectUnauthorized: verifies } });
  try {
    // Slashes at the end are dropped, so an address ending in "/v1/" or in "/v1" leads to
    // "/v1/models". The key is sent in two headers because providers differ in which one they
    // read.
    const reply = await fetchWith(`${address.replace(/\/+$/, '')}/models`, {
      headers: { authorization: `Bearer ${key}`, 'api-key': key },
      signal: AbortSignal.timeout(TEST_MS),
      dispatcher,
    });
    return reply.ok ? undefined : `The provider refused: ${reply.status} ${reply.statusText}`;
  } catch (error) {
    // When the network fails, fetch throws a general message and puts the real reason into the
    // cause. A timeout has no such cause, so its own message is used.
    const { cause, message } = error as Error;
    return `The provider can't be reached: ${cause instanceof Error ? cause.message : message}`;
  } finally {
    // Runs after success and failure alike and drops the connection together with the unread body.
    // The answer doesn't wait for it.
    void dispatcher.destroy();
  }
}
