/*
 * Greets the user, shows the legal texts and calls `onContinue` when they agree. It also receives
 * someone whose session has ended: ExpiredNote reads that from the auth store and otherwise
 * renders nothing. The version in the footer comes from `useAppVersion`.
 */
import { webSitePage } from '../../lib/web-site';
import { ExternalLink } from '../shared/ExternalLink';
import { AppIcon, AuthFrame } from './AuthFrame';
import { AuthHeading, AuthPrimaryButton } from './auth-controls';
import { ExpiredNote } from './ExpiredNote';
import { useAppVersion } from './useAppVersion';

/** The first thing that a person without an account here sees. */
export function WelcomeScreen({ onContinue }: { onContinue: () => void }) {
  const version = useAppVersion();
  // JSX drops a line break between text and an element, so the explicit spaces keep the links
  // apart from the words around them.
  return (
    <AuthFrame centred footer={`v${version}`}>
      <AppIcon large />
      <div className="h-7" />
      <AuthHeading title="Welcome to Kavu" />
      <ExpiredNote />
      <div className="mb-8 flex flex-col gap-3 text-center text-base text-pretty text-ink-500">
        <p>
          By signing in or signing up, you agree to Kavu's{' '}
          <ExternalLink href={webSitePage('/privacy/')}>Privacy Policy</ExternalLink> and{' '}
          <ExternalLink href={webSitePage('/terms/')}>Terms of Service</ExternalLink>.
        </p>
        <p>
          We use your information to create your account, deliver our services, and help keep Kavu safe and secure. In
          settings, you can access, manage, and delete your account information.{' '}
          <ExternalLink href={webSitePage('/docs/')}>Learn more</ExternalLink>.
        </p>
      </div>
      <AuthPrimaryButton label="Agree and continue" busy={false} onClick={onContinue} />
    </AuthFrame>
  );
}
