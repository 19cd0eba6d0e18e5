/*
 * Adds or edits one provider in a dialog. What is typed is held here until it is saved;
 * providerFields decides which fields the chosen kind shows, and providerConfig makes the provider
 * to be saved from them. The key travels apart from that, both to the store's saveProvider and to
 * the connection test. The dialog closes only after a successful save or when the user leaves it.
 */
import { useRef, useState } from 'react';
import type { ConnectionTestResult, ProviderConfig } from '../../../../shared/types';
import { announce } from '../../../lib/announce';
import { isSearchProvider, PROVIDER_LABELS, PROVIDER_PICKER_ORDER } from '../../../lib/provider-types';
import { desktopBridge } from '../../../services/desktop-bridge';
import { useSettingsStore } from '../../../store/useSettingsStore';
import { Button } from '../../shared/Button';
import { Dialog } from '../../shared/Dialog';
import { Field } from '../../shared/Field';
import { Input } from '../../shared/Input';
import { MessageBox } from '../../shared/MessageBox';
import { SearchSelect } from '../../shared/SearchSelect';
import { SecretInput } from '../../shared/SecretInput';
import { ConnectionTest } from './ConnectionTest';
import { defaultProviderBaseUrl } from './default-base-url';
import { type ProviderTextField, providerConfig, providerFields, type TypedProvider } from './typed-provider';

/**
 * The exclamation mark only quiets the type checker: a kind in the picker's order needs an entry
 * in the labels, or its option has no text.
 */
const PROVIDERS = PROVIDER_PICKER_ORDER.map((value) => ({ value, label: PROVIDER_LABELS[value]! }));

interface ProviderFormProps {
  /** Missing while a new one is added. */
  editingProvider?: ProviderConfig;
  onClose: () => void;
}

/** A key of the user's own with what belongs to it. It stays open until that is saved. */
export function ProviderForm({ editingProvider, onClose }: ProviderFormProps) {
  // Holds the texts of all kinds at once. Switching the kind hides some but doesn't erase them, so
  // they are back when the user switches back.
  const [typed, setTyped] = useState<TypedProvider>(editingProvider ?? { provider: 'openai' });
  // Starts empty when editing too. The stored key is never shown, and leaving this empty keeps it.
  const [apiKey, setApiKey] = useState('');
  const [isKeyShown, setKeyShown] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState('');
  /** Kept once it was sent: saving again after a failure never makes a second provider. */
  const newId = useRef('');

  const { provider } = typed;
  const shown = providerFields(provider);

  // Until the first save newId is empty, so each call makes an id from the time, such as
  // "openai-1700000000000"; a connection test before that uses one that isn't kept. For an edited
  // provider the stored id wins over either.
  const config = () => providerConfig(typed, editingProvider, newId.current || `${provider}-${Date.now()}`);

  // On success the busy state isn't reset, because the form is closed. On failure the reason is
  // read from the store, as saveProvider itself only answers whether it worked.
  const save = async () => {
    setSaving(true);
    setFailure('');
    const saved = config();
    // This has to come before the wait, so that a second try finds the id of the first.
    newId.current = saved.id;
    // An empty key goes as undefined, so it can't be mistaken for a new one.
    if (await useSettingsStore.getState().saveProvider(saved, apiKey.trim() || undefined)) {
      announce('Saved.');
      return onClose();
    }
    setFailure(useSettingsStore.getState().error ?? 'Failed to save provider');
    setSaving(false);
  };

  // A plain function and not a component: a component defined in here would be a new type on each
  // render, and the input would lose its focus with every letter. For a field the kind doesn't
  // have it gives false, which React renders as nothing.
  const textField = (field: ProviderTextField, label: string, placeholder?: string, hint?: string) =>
    shown.includes(field) && (
      <Field label={label} hint={hint}>
        <Input
          value={typed[field] ?? ''}
          placeholder={placeholder}
          autoComplete="off"
          spellCheck={false}
          onChange={({ target }) => setTyped({ ...typed, [field]: target.value })}
        />
      </Field>
    );

  // A press outside never closes the dialog, and Escape does so only while no key is typed, since
  // a key would be lost. The kind can't be changed on an existing provider. The connection test
  // needs the desktop bridge, a provider that isn't for search, and a key either typed or possibly
  // stored.
  return (
    <Dialog
      open
      onClose={onClose}
      onSubmit={() => void save()}
      isBusy={isSaving}
      closeOnOutsidePress={false}
      closeOnEscape={apiKey === ''}
      size="md"
      title={editingProvider ? 'Edit Credential' : 'Add Credential'}
      footer={
        <>
          <Button variant="secondary" disabled={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" disabled={isSaving || (!editingProvider && !apiKey.trim())}>
            {isSaving ? 'Saving...' : 'Save'}
          </Button>
        </>
      }
    >
      <Field label="Provider">
        <SearchSelect
          options={PROVIDERS}
          value={provider}
          onChange={(next) => setTyped({ ...typed, provider: next })}
          searchPlaceholder="Search ..."
          disabled={editingProvider !== undefined}
        />
      </Field>
      {textField('label', 'Label', PROVIDER_LABELS[provider], 'Optional display name')}
      <Field label="API Key">
        <SecretInput
          kind="key"
          // A password manager would offer the one for this application.
          autoComplete="new-password"
          value={apiKey}
          onChange={setApiKey}
          placeholder={editingProvider ? 'Leave empty to keep current' : 'sk-...'}
          isShown={isKeyShown}
          onShownChange={setKeyShown}
        />
      </Field>
      {textField('baseUrl', 'Base URL', defaultProviderBaseUrl(provider), 'Optional — uses default if empty')}
      {textField(
        'defaultModel',
        'Model / Deployment Name',
        provider === 'azure' ? 'deployment-name' : 'model-name',
        'Required for activation. Used as the default Basic model for this provider.',
      )}
      {textField('azureEndpoint', 'Azure Endpoint', 'https://your-resource.openai.azure.com')}
      {textField('apiVersion', 'API Version', '2024-02-01')}
      {desktopBridge() && !isSearchProvider(provider) && (editingProvider || apiKey.trim()) && (
        <ConnectionTest test={() => testOf(config(), apiKey.trim())} />
      )}
      {failure && <MessageBox tone="error">{failure}</MessageBox>}
    </Dialog>
  );
}

/**
 * Tests what stands in the form, saved or not. The id goes along beside the options, the default
 * model is passed under the name model, and an empty key as undefined.
 */
function testOf(config: ProviderConfig, apiKey: string): Promise<ConnectionTestResult> {
  const { id, provider, baseUrl, defaultModel: model, azureEndpoint, apiVersion, verifySsl } = config;
  const options = { apiKey: apiKey || undefined, provider, baseUrl, model, azureEndpoint, apiVersion, verifySsl };
  return useSettingsStore.getState().testConnection(id, options);
}
