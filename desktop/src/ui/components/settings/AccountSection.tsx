import { profileChangeError, useProfileStore } from '../../store/useProfileStore';
import { MessageBox } from '../shared/MessageBox';
import { AccountAccess } from './AccountAccess';
import { AnalyticsChoice } from './AnalyticsChoice';
import { ProfileForm } from './ProfileForm';
import { SettingsPageHeader } from './SettingsPageHeader';
import { WithProfile } from './WithProfile';

/** Who the user is to others, what is told about their use, and the ways out. */
export function AccountSection() {
  const error = useProfileStore(profileChangeError);
  return (
    <>
      <SettingsPageHeader title="Account" />
      {error && <MessageBox tone="error">{error}</MessageBox>}
      <WithProfile loading="Loading your profile...">{(profile) => <ProfileForm profile={profile} />}</WithProfile>
      <AnalyticsChoice />
      <AccountAccess />
    </>
  );
}
