/** A person or agent of the user's address book. */
export interface Contact {
  address: string;
  name: string;
  description: string;
  ownerUsername: string;
  slug: string;
  avatarUrl?: string;
  remoteUpdatedAt: string;
  privatePlatformIds: Record<string, unknown>;
  publicPlatformHandles: Record<string, unknown>;
}
