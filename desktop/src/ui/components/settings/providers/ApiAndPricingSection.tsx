/*
 * Builds the settings page where the user's own credentials are listed, added, edited and removed,
 * with the platform's prices below them. Everything except the open form lives in the settings
 * store: the page has it loaded, sorts its providers into two lists and sends what is clicked
 * there back to it. The form saves through the same store, so a saved provider reaches the lists
 * without being handed over here.
 */
import { Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ProviderConfig } from '../../../../shared/types';
import { onReturn } from '../../../lib/on-return';
import { isLlmProvider, isSearchProvider } from '../../../lib/provider-types';
import { useSettingsStore } from '../../../store/useSettingsStore';
import { Button } from '../../shared/Button';
import { EmptyState } from '../../shared/EmptyState';
import { Loaded } from '../../shared/Loaded';
import { MessageBox } from '../../shared/MessageBox';
import { SaveWord } from '../../shared/SaveWord';
import { SettingsPageHeader } from '../SettingsPageHeader';
import { PlatformModelPricing } from './PlatformModelPricing';
import { ProviderCredentialList } from './ProviderCredentialList';
import { ProviderForm } from './ProviderForm';

/** Keys of the user's own, and what the built-in models cost. */
export function ApiAndPricingSection() {
  // Taken without a selector, so any change in the store renders the whole page again.
  const store = useSettingsStore();
  // These are the settings' own loading state and error; a failure of the platform's offer is held
  // apart, in offeredError.
  const { loadSettings, isLoaded, loading, error } = store;
  /** What the form is open for; one that is removed elsewhere meanwhile doesn't close it. */
  const [edited, setEdited] = useState<ProviderConfig | 'new' | null>(null);
  // The void matters: React would take a returned promise for a cleanup function.
  useEffect(() => void loadSettings(), [loadSettings]);
  // Keys are added, chosen and removed on other devices too.
  useEffect(() => onReturn(() => void loadSettings()), [loadSettings]);
  // The error is read from the store at this moment, because the one captured by the render may be
  // older than the last attempt to save.
  const close = () => {
    setEdited(null);
    // What was refused may have been saved in part.
    if (useSettingsStore.getState().error) void loadSettings();
  };

  // The store keeps providers by id; the lists need them as an array they can filter.
  const providers = Object.values(store.providers);
  // What both lists need alike. Setting the active one is left out, since only the LLM list may
  // offer it.
  const shared = {
    providerApiKeyStatus: store.providerApiKeyStatus,
    // Looked up again by id; for one that is gone this gives null and the form stays closed.
    onEdit: (id: string) => setEdited(store.providers[id] ?? null),
    onRemove: (id: string) => void store.removeProvider(id),
  };
  // Shaped for Loaded. The value is a mere sign that there is something to show, as the content
  // reads the store itself. After the first load an error no longer counts as a failed reading:
  // the lists stay and the error appears in a box above them, except while the form is open, which
  // shows its own.
  const reading = {
    value: isLoaded ? true : undefined,
    error: isLoaded ? undefined : (error ?? undefined),
    isLoading: loading,
    reload: () => void loadSettings(),
  };

  // The form stands outside Loaded, so a reload or a failed one doesn't unmount it and lose what
  // was typed.
  return (
    <>
      <SettingsPageHeader
        title="API and Pricing"
        description={
          <>
            <p>
              Bring your own API keys for model providers and connected services. LLM providers can be assigned to
              agents, while service credentials power tools like search.
            </p>
            <p>
              This is optional. Kavu works out of the box with built-in models. Custom API calls are billed directly by
              your provider and are not covered by Kavu usage tracking or spending limits.
            </p>
          </>
        }
      />
      <Loaded reading={reading} loading="Loading settings..." failed="Your settings could not be loaded">
        {() => (
          <>
            {error && !edited && <MessageBox tone="error">{error}</MessageBox>}
            <div className="flex items-center gap-3">
              <Button variant="secondary" onClick={() => setEdited('new')}>
                <Plus size={14} aria-hidden="true" />
                Add Credential
              </Button>
              <SaveWord state={store.saving ? 'saving' : undefined} />
            </div>
            {providers.length ? (
              <>
                <ProviderCredentialList
                  title="LLM Providers"
                  description="Use these providers for model selection, active-provider defaults, and per-agent overrides."
                  providers={providers.filter(({ provider }) => isLlmProvider(provider))}
                  activeProviderId={store.activeProviderId}
                  onSetActive={(id) => void store.setActiveProvider(id)}
                  {...shared}
                />
                <ProviderCredentialList
                  title="Service Credentials"
                  description="Use these keys for non-LLM services such as web search. They do not participate in model routing."
                  providers={providers.filter(({ provider }) => isSearchProvider(provider))}
                  activeProviderId={null}
                  {...shared}
                />
              </>
            ) : (
              // Those of other devices come from the service.
              !store.offeredError && <EmptyState title="No custom credentials yet." />
            )}
            <PlatformModelPricing />
          </>
        )}
      </Loaded>
      {edited && <ProviderForm editingProvider={edited === 'new' ? undefined : edited} onClose={close} />}
    </>
  );
}
