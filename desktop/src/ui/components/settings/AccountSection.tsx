import { useAuthStore } from '../../store/useAuthStore';
import { useProfileStore } from '../../store/useProfileStore';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { MessageBox } from '../shared/MessageBox';
import { SettingsPageHeader } from './SettingsPageHeader';

/** Who is signed in, and the way out. */
export function AccountSection() {
  const { user, isSigningOut, logoutError, logout } = useAuthStore();
  const profile = useProfileStore((state) => state.profile);
  const name = profile?.display_name || user?.displayName || profile?.username || user?.email || 'Your account';
  return (
    <>
      <SettingsPageHeader title="Account" />
      <div className="flex items-center gap-4">
        <AgentAvatar avatarUrl={profile?.avatar_url ?? user?.avatarUrl} name={name} size={48} />
        <div className="min-w-0 flex-1">
          <div className="truncate text-reading font-medium text-ink-900">{name}</div>
          {user?.email && <div className="truncate text-ink-500">{user.email}</div>}
        </div>
        <Button variant="secondary" disabled={isSigningOut} onClick={() => void logout()}>
          {isSigningOut ? 'Signing out…' : 'Sign out'}
        </Button>
      </div>
      {logoutError && <MessageBox tone="error">{logoutError}</MessageBox>}
    </>
  );
}
