/** The models that the service offers, and the providers for which users have a key of their own. */
import type { Table } from '../data-file';
import { areaState, type Service } from '../service';

/** The key itself is not kept: nothing here speaks to a provider on its own. */
export interface Credential {
  provider_id: string;
  provider_type: string;
  base_url: string | null;
  extra_config: Record<string, unknown>;
  /**
   * Tells the user that a key was given, without holding it.
   */
  hasApiKey: boolean;
}

export interface LlmSettings {
  /**
   * Null while no provider has been chosen.
   */
  active_provider_id: string | null;
  role_overrides: Record<string, unknown>;
}

/**
 * Without a prompt price the model has no pricing field at all. Prices are text: as a number,
 * 0.000000005 would print as 5e-9. A price of 0.000003 for one token makes 3 dollars for a
 * million.
 */
const model = (id: string, name: string, prompt?: string, completion?: string) => ({
  id: `kavu/${id}`,
  name,
  ...(prompt && { pricing: { prompt, completion } }),
});

/** Prices are in US dollars for one token. */
export const PLATFORM_CATALOG = {
  groups: [
    {
      label: 'Kavu',
      models: [
        model('thinker', 'Thinker', '0.000003', '0.000015'),
        model('maker', 'Maker', '0.0000011', '0.0000055'),
        model('sprinter', 'Sprinter', '0.00000015', '0.0000006'),
      ],
    },
    { label: 'Open models', models: [model('open-small', 'Small', '0.000000005', '0.00000002')] },
  ],
  defaults: { reasoning: 'kavu/thinker', coding: 'kavu/maker', fast: 'kavu/sprinter' },
};

export const PLATFORM_PROVIDERS = ['openrouter'];

const SIZES = { reasoning: 'large', coding: 'medium', fast: 'small' };
/**
 * Gives each provider type the same three sizes. They share one object, so a change to one entry
 * would show in all.
 */
export const PROVIDER_MODEL_DEFAULTS = Object.fromEntries(
  ['openai', 'anthropic', 'google', 'deepseek', 'dashscope'].map((type) => [type, SIZES]),
);

class ModelProviders {
  private readonly credentials: Table<Credential[]>;
  private readonly settings: Table<LlmSettings>;

  constructor(service: Service) {
    this.credentials = service.data.table('model-credentials');
    this.settings = service.data.table('llm-settings');
  }

  of(userId: string): Credential[] {
    return this.credentials.get(userId) ?? [];
  }

  find(userId: string, id: string): Credential | undefined {
    return this.of(userId).find(({ provider_id }) => provider_id === id);
  }

  /**
   * Replaces the whole credential with the same provider_id and keeps its position, or adds a new
   * one at the end: saving b into [a, b] gives [a, new b], and saving c gives [a, b, c]. Fields
   * missing from the new one aren't carried over.
   */
  save(userId: string, credential: Credential): void {
    const known = this.of(userId);
    const isNew = !this.find(userId, credential.provider_id);
    const replaced = known.map((one) => (one.provider_id === credential.provider_id ? credential : one));
    this.credentials.set(userId, isNew ? [...known, credential] : replaced);
  }

  /**
   * An id that isn't in the list leaves the entries as they were.
   */
  remove(userId: string, id: string): void {
    this.credentials.set(
      userId,
      this.of(userId).filter(({ provider_id }) => provider_id !== id),
    );
  }

  settingsOf(userId: string): LlmSettings {
    // Made afresh for each call and not stored, so a user without a record reads as having chosen
    // nothing.
    return this.settings.get(userId) ?? { active_provider_id: null, role_overrides: {} };
  }

  /**
   * Takes the place of all former settings; a caller who changes one field has to pass the other
   * along.
   */
  saveSettings(userId: string, settings: LlmSettings): LlmSettings {
    return this.settings.set(userId, settings);
  }
}

export const modelProvidersOf = areaState((service) => new ModelProviders(service));
