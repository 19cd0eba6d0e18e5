import { Shuffle } from 'lucide-react';
import { useRef, useState } from 'react';
import { webSitePage } from '../../lib/web-site';
import { useAuthStore } from '../../store/useAuthStore';
import { ONBOARDING_CONFIRM_TEXT, useProfileStore } from '../../store/useProfileStore';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { ExternalLink } from '../shared/ExternalLink';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
import { mergeClassNames } from '../shared/mergeClassNames';
import { AuthForm } from './AuthForm';
import { AuthFrame } from './AuthFrame';
import { AuthHeading, AuthMessage, AuthPrimaryButton, authField } from './auth-controls';

/** Name, handle and picture, confirmed once before the main layout opens. */
export function ConfirmProfileScreen() {
  const { profile, saving, avatarSaving, error, completeOnboarding } = useProfileStore();
  const { user, isSigningOut, logoutError, logout } = useAuthStore();
  const [displayName, setDisplayName] = useState(profile?.display_name ?? '');
  const [username, setUsername] = useState(profile?.username ?? '');
  const isHeld = saving || avatarSaving || isSigningOut;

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
      <AvatarChoice name={displayName} />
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

/** Done in the field itself: a value that differs from what was typed would move the caret to the end. */
function lowerCaseInPlace(field: HTMLInputElement): string {
  const { selectionStart, selectionEnd, value } = field;
  if (value !== value.toLowerCase()) {
    field.value = value.toLowerCase();
    field.setSelectionRange(selectionStart, selectionEnd);
  }
  return field.value;
}

function AvatarChoice({ name }: { name: string }) {
  const { profile, saving, avatarSaving, uploadAvatar, shuffleAvatar } = useProfileStore();
  const picker = useRef<HTMLInputElement>(null);
  const isHeld = saving || avatarSaving;
  const url = profile?.avatar_url;
  return (
    <div className="mb-3 flex flex-col items-center gap-1">
      <div className="relative">
        {url ? (
          <AgentAvatar avatarUrl={url} name={name} label="Your avatar" size={64} />
        ) : (
          <div className="size-16 rounded-full bg-surface-tertiary" />
        )}
        <Button
          variant="secondary"
          size="icon"
          aria-label="Shuffle avatar"
          disabled={isHeld}
          onClick={() => void shuffleAvatar()}
          className="absolute -right-1 -bottom-1 rounded-full bg-raised disabled:opacity-100"
        >
          <Shuffle size={13} aria-hidden="true" className={mergeClassNames(avatarSaving && 'animate-spin')} />
        </Button>
      </div>
      <Button variant="ghost" size="sm" disabled={isHeld} onClick={() => picker.current?.click()}>
        Upload photo
      </Button>
      <input
        ref={picker}
        type="file"
        accept="image/*"
        hidden
        aria-label="Photo"
        onChange={(event) => {
          const file = event.target.files?.[0];
          // Emptied, so that the same file can be chosen again.
          event.target.value = '';
          if (file) void uploadAvatar(file);
        }}
      />
    </div>
  );
}
