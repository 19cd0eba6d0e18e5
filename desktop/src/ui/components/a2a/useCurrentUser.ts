import { useMemo } from 'react';
import { useAuthStore } from '../../store/useAuthStore';
import { useProfileStore } from '../../store/useProfileStore';
import type { CurrentUser } from './conversation-list';

/** By their own names the user is told apart from the others in a conversation. */
export function useCurrentUser(): CurrentUser {
  const displayName = useAuthStore(({ user }) => user?.displayName ?? null);
  const username = useProfileStore(({ profile }) => profile?.username ?? null);
  return useMemo(() => ({ displayName, username }), [displayName, username]);
}
