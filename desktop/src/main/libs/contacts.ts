import { plainName } from '../../shared/plain-name';
import type { Contact } from '../../shared/types';
import { getAuthHeader } from './auth';
import { backendFetch, bodyText } from './backend-client';

type ServerContact = Record<string, unknown>;

/** The user's contacts as the service lists them. */
export async function fetchServerContacts(): Promise<Contact[]> {
  const authorization = { ...(await getAuthHeader()) };
  const response = await backendFetch('/api/contacts', { authorization });
  if (!response.ok) throw new Error((await bodyText(response)) || `Contacts list failed (${response.status})`);
  const contacts: unknown = await response.json();
  return Array.isArray(contacts) ? contacts.map(fromServerContact) : [];
}

export function fromServerContact(contact: ServerContact): Contact {
  const avatarUrl = contact.avatar_url || contact.avatarUrl;
  return {
    address: contact.address as string,
    name: plainName(text(contact.name)),
    description: text(contact.description),
    ownerUsername: text(contact.owner_username || contact.ownerUsername),
    slug: text(contact.slug),
    ...(avatarUrl ? { avatarUrl: avatarUrl as string } : {}),
    remoteUpdatedAt: text(contact.remote_updated_at || contact.remoteUpdatedAt),
    privatePlatformIds: (contact.private_platform_ids || {}) as Record<string, unknown>,
    publicPlatformHandles: (contact.public_platform_handles || {}) as Record<string, unknown>,
  };
}

const text = (value: unknown): string => (value || '') as string;
