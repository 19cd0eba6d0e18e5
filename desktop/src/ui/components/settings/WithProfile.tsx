import { type ReactNode, useEffect } from 'react';
import { type UserProfile, useProfileStore } from '../../store/useProfileStore';
import { Loaded } from '../shared/Loaded';

interface WithProfileProps {
  /** "Loading notifications..." */
  loading: string;
  children: (profile: UserProfile) => ReactNode;
}

/** Settings that stand in the profile, which is read again each time they are opened. */
export function WithProfile({ loading: loadingText, children }: WithProfileProps) {
  const profile = useProfileStore((state) => state.profile);
  const loading = useProfileStore((state) => state.loading);
  const error = useProfileStore((state) => state.error);
  const loadError = useProfileStore((state) => state.loadError);
  const loadProfile = useProfileStore((state) => state.loadProfile);
  useEffect(() => {
    // What another page was refused says nothing here.
    useProfileStore.setState({ error: null });
    void loadProfile();
  }, [loadProfile]);
  const reading = {
    value: profile ?? undefined,
    error: loadError ?? (profile ? undefined : (error ?? undefined)),
    isLoading: loading,
    reload: () => void loadProfile(),
  };
  return (
    <Loaded reading={reading} loading={loadingText} failed="Your profile could not be loaded">
      {children}
    </Loaded>
  );
}
