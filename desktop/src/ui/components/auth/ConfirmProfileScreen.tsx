/*
 * Lets a signed-in user correct the display name and username, change the picture, and finish
 * onboarding through the profile store. Text edits stay in local state until the form is
 * submitted, while picture changes go to the store at once and come back as `avatar_url`. The auth
 * store supplies the email address and the sign-out that leads to another account.
 */
import { useState } from 'react';
import { lowerCaseInPlace } from '../../lib/lower-case-in-place';
import { webSitePage } from '../../lib/web-site';
import { useAuthStore } from '../../store/useAuthStore';
import { ONBOARDING_CONFIRM_TEXT, useProfileStore } from '../../store/useProfileStore';
import { AvatarChoice } from '../shared/AvatarChoice';
import { Button } from '../shared/Button';
import { ExternalLink } from '../shared/ExternalLink';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
import { AuthForm } from './AuthForm';
import { AuthFrame } from './AuthFrame';
import { AuthHeading, AuthMessage, AuthPrimaryButton, authField } from './auth-controls';

/** Name, handle and picture, confirmed once before the main layout opens. */
export function ConfirmProfileScreen() {
  const { profile, saving, avatarSaving, error, completeOnboarding, uploadAvatar, shuffleAvatar } = useProfileStore();
  const { user, isSigningOut, logoutError, logout } = useAuthStore();
  // The profile is read for the first render only, so a later change to it, such as a new picture,
  // does not overwrite what has been typed. Without a profile both fields start empty.
  const [displayName, setDisplayName] = useState(profile?.display_name ?? '');
  const [username, setUsername] = useState(profile?.username ?? '');
  // Any of the three blocks the picture, the main button and the account switch, so that none
  // starts while another runs. The text fields look at `saving` alone: the user can go on typing
  // while a picture uploads.
  const isHeld = saving || avatarSaving || isSigningOut;

  // AuthForm gets `saving` and not `isHeld`, because it returns the focus to the last field when
  // its busy state ends, and only a save disables the fields. One message box serves both stores;
  // a profile error hides a sign-out error.
  return (
    <AuthFrame>
      <AuthHeading
        title={ONBOARDING_CONFIRM_TEXT.title}
        subtitle={
          <>
            {user?.email && <span className="block break-all text-ink-800">{user.email}</span>}
            <span className="mt-2 block text-base">{ONBOARDING_CONFIRM_TEXT.description}</span>
          </>
        }
      />
      <AvatarChoice
        url={profile?.avatar_url}
        name={displayName}
        label="Change your picture"
        disabled={isHeld}
        onPhoto={uploadAvatar}
        onShuffle={shuffleAvatar}
        className="mb-3"
      />
      <AuthForm onSubmit={() => completeOnboarding({ display_name: displayName, username })} busy={saving}>
        <Field label="Display name">
          <Input
            autoComplete="name"
            placeholder="Display name"
            value={displayName}
            onChange={(event) => setDisplayName(event.target.value)}
            disabled={saving}
            autoFocus
            className={authField}
          />
        </Field>
        <Field label="Username">
          <div className="relative flex items-center">
            <span aria-hidden="true" className="pointer-events-none absolute left-3.5 text-reading text-ink-500">
              @
            </span>
            <Input
              autoComplete="off"
              autoCapitalize="none"
              spellCheck={false}
              placeholder="username"
              value={username}
              onChange={(event) => setUsername(lowerCaseInPlace(event.target))}
              disabled={saving}
              className={`${authField} pl-8`}
            />
          </div>
        </Field>
        <p className="flex gap-4 text-sm">
          <ExternalLink href={webSitePage('/terms/')}>Terms</ExternalLink>
          <ExternalLink href={webSitePage('/privacy/')}>Privacy Policy</ExternalLink>
        </p>
        <AuthMessage error={error ?? logoutError} notice={null} />
        <AuthPrimaryButton label={ONBOARDING_CONFIRM_TEXT.action} busy={saving} disabled={isHeld} />
        <Button
          variant="link"
          size="none"
          disabled={isHeld}
          onClick={() => void logout()}
          className="self-center rounded-xs text-base font-normal"
        >
          {ONBOARDING_CONFIRM_TEXT.switchAccount}
        </Button>
      </AuthForm>
    </AuthFrame>
  );
}
