import type { ModelRole } from './agent';

/** A model-provider entry. API keys never sit in it; they live in the system's credential store. */
export interface ProviderConfig {
  id: string;
  provider: string;
  label?: string;
  baseUrl?: string;
  defaultModel?: string;
  platform?: string;
  azureEndpoint?: string;
  apiVersion?: string;
  verifySsl?: boolean;
  /** The platform's own provider; nobody sets it up. */
  isKavu?: boolean;
}

export interface RoleAssignment {
  providerId: string;
  model?: string;
}

export interface LlmSettings {
  providers: Record<string, ProviderConfig>;
  activeProviderId: string | null;
  roleOverrides: Partial<Record<ModelRole, RoleAssignment>> & Record<string, RoleAssignment | undefined>;
}

export interface PlatformModel {
  id: string;
  name: string;
  /** US dollars a token, as decimal texts. */
  pricing?: { prompt: string; completion: string };
}

/** The models that the platform itself offers. */
export interface PlatformCatalog {
  groups: { label: string; models: PlatformModel[] }[];
  defaults: Record<string, unknown>;
}

export interface LlmSettingsView extends LlmSettings {
  providerApiKeyStatus: Record<string, boolean>;
  /** Types of provider that the platform itself serves. */
  platformProviders: string[];
  platformCatalog?: PlatformCatalog;
  /** Why what the service offers is missing. */
  offeredError?: string;
  providerModelDefaults: Record<string, unknown>;
}

export interface ConnectionTestResult {
  ok: boolean;
  error?: string;
}

/** What stands in the form; a provider that isn't saved yet is tested by it alone. */
export interface ConnectionTestOptions
  extends Partial<Pick<ProviderConfig, 'provider' | 'baseUrl' | 'azureEndpoint' | 'apiVersion' | 'verifySsl'>> {
  apiKey?: string;
  model?: string;
}

export interface McpConfigOptions {
  workspaceId?: string;
  ensureUserRoot?: boolean;
}
