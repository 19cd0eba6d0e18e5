/*
 * Renders a titled list of credentials, one card for each provider. The list works out what a card
 * has to know, whether it is active and has a key, and passes the actions through unchanged.
 * Nothing is kept or altered here: each click ends in a callback with the provider's id.
 */
import { KeyRound } from 'lucide-react';
import type { ProviderConfig } from '../../../../shared/types';
import { PROVIDER_LABELS } from '../../../lib/provider-types';
import { Button } from '../../shared/Button';
import { ConfirmButton } from '../../shared/ConfirmButton';
import { List, ListItem } from '../../shared/List';
import { SettingsSubsectionTitle } from '../../shared/SettingsSubsectionTitle';
import { Chip } from '../../sidebar/Chip';

/**
 * Shared by the list and its cards, so that an action added here reaches the cards through the
 * spread.
 */
interface CredentialActions {
  /** Missing where none of them can be the active one. */
  onSetActive?: (id: string) => void;
  onEdit: (id: string) => void;
  onRemove: (id: string) => void;
}

interface ProviderCredentialListProps extends CredentialActions {
  title: string;
  description: string;
  providers: readonly ProviderConfig[];
  /**
   * Null matches no id, so then no card is marked as active.
   */
  activeProviderId: string | null;
  /**
   * By provider id, and only whether there is a key, never the key itself. An id that is missing
   * counts as having none.
   */
  providerApiKeyStatus: Readonly<Record<string, boolean>>;
}

export function ProviderCredentialList(props: ProviderCredentialListProps) {
  // The rest goes to every card. A new prop that is meant for the list alone has to be named here,
  // or it ends up there too.
  const { title, description, providers, activeProviderId, providerApiKeyStatus, ...actions } = props;
  return (
    <section>
      <SettingsSubsectionTitle>{title}</SettingsSubsectionTitle>
      <p className="mb-3 text-sm text-pretty text-ink-500">{description}</p>
      {providers.length ? (
        <List label={title}>
          {providers.map((provider) => (
            <ProviderCredentialCard
              key={provider.id}
              provider={provider}
              isActive={provider.id === activeProviderId}
              hasApiKey={providerApiKeyStatus[provider.id] === true}
              {...actions}
            />
          ))}
        </List>
      ) : (
        <p className="text-ink-500">None added yet.</p>
      )}
    </section>
  );
}

interface ProviderCredentialCardProps extends CredentialActions {
  provider: ProviderConfig;
  isActive: boolean;
  hasApiKey: boolean;
}

/**
 * Opening the card makes its provider the active one; editing and removing have buttons of their
 * own. Without onSetActive the card gets no onOpen. The dots for a key are a fixed text and tell
 * nothing about its length.
 */
function ProviderCredentialCard(props: ProviderCredentialCardProps) {
  const { provider, isActive, hasApiKey, onSetActive, onEdit, onRemove } = props;
  const { id, baseUrl } = provider;
  // An empty label is passed over like a missing one: first the user's label, then the known name
  // of the kind, then the bare kind.
  const name = provider.label || PROVIDER_LABELS[provider.provider] || provider.provider;
  return (
    <ListItem
      icon={<KeyRound size={16} aria-hidden="true" />}
      title={
        <span className="flex items-center gap-2">
          <span className="truncate">{name}</span>
          {isActive && <Chip className="bg-accent/12 text-accent">active</Chip>}
        </span>
      }
      detail={`Key: ${hasApiKey ? '••••••' : 'Not set'}${baseUrl ? ` · URL: ${baseUrl}` : ''}`}
      isCurrent={isActive}
      onOpen={onSetActive && (() => onSetActive(id))}
      end={
        <>
          <Button variant="ghost" size="sm" aria-label={`Edit ${name}`} onClick={() => onEdit(id)}>
            Edit
          </Button>
          <ConfirmButton
            size="sm"
            aria-label={`Remove ${name}`}
            armed={{ 'aria-label': `Remove? ${name}` }}
            confirm="Remove?"
            onConfirm={() => onRemove(id)}
          >
            Remove
          </ConfirmButton>
        </>
      }
    />
  );
}
