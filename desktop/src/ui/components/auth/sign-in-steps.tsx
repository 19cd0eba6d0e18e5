/*
 * Draws the first two steps of signing in, the address and the code, and the button that asks for
 * another code. The steps keep no state of their own: they show the fields of the flow they are
 * given and pass typing and clicks to its methods, which decide what comes next. While the flow is
 * busy, the controls are told so. The resend button is independent of the flow and needs only a
 * time, so other steps can use it as well.
 */
import { Button } from '../shared/Button';
import { AuthForm } from './AuthForm';
import {
  AuthHeading,
  AuthMessage,
  AuthOrDivider,
  AuthPrimaryButton,
  AuthProviderButton,
  EmailField,
} from './auth-controls';
import { ExpiredNote } from './ExpiredNote';
import { AppleIcon, GoogleIcon } from './provider-icons';
import { loginResendTime, type SignInFlow } from './sign-in-flow';
import { useCountdownSeconds } from './useCountdownSeconds';
import { VerificationCodeInput } from './VerificationCodeInput';

/**
 * Submitting the form asks for a code, while the password button only changes the step. The call
 * is wrapped in a function so that nothing the form might pass is taken for the `resend` argument.
 */
export function EmailStep({ flow }: { flow: SignInFlow }) {
  return (
    <>
      <AuthHeading title="Log in or sign up" />
      <ExpiredNote />
      <AuthForm onSubmit={() => flow.sendLoginCode()} busy={flow.busy}>
        <AuthProviderButton
          icon={<GoogleIcon />}
          label="Continue with Google"
          onClick={() => void flow.openProvider('google')}
        />
        <AuthProviderButton
          icon={<AppleIcon />}
          label="Continue with Apple"
          onClick={() => void flow.openProvider('apple')}
        />
        <AuthOrDivider />
        <EmailField
          email={flow.email}
          setEmail={(email) => flow.change({ email })}
          busy={flow.busy}
          autoFocus
          placeholderOnly
        />
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton label="Continue" busy={flow.busy} />
        <AuthOrDivider />
        <AuthProviderButton label="Continue with password" onClick={flow.continueWithPassword} disabled={flow.busy} />
      </AuthForm>
    </>
  );
}

export function CodeStep({ flow }: { flow: SignInFlow }) {
  // Shows the trimmed address, the same form that the code was sent to.
  const subtitle = (
    <>
      Enter the verification code we just sent to
      <br />
      <span className="text-ink-800">{flow.email.trim()}</span>
    </>
  );
  return (
    <>
      <AuthHeading title="Check your inbox" subtitle={subtitle} />
      <AuthForm onSubmit={flow.submitCode} busy={flow.busy}>
        <VerificationCodeInput value={flow.code} onChange={(code) => flow.change({ code })} busy={flow.busy} />
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton label="Continue" busy={flow.busy} />
        <ResendButton time={loginResendTime(flow)} busy={flow.busy} onResend={() => void flow.sendLoginCode(true)} />
        <AuthOrDivider />
        <AuthProviderButton label="Continue with password" onClick={flow.continueWithPassword} disabled={flow.busy} />
      </AuthForm>
    </>
  );
}

interface ResendButtonProps {
  /** From when on a code may be sent again. */
  time: number;
  /**
   * Blocks the button while a call is out, whatever the countdown says.
   */
  busy: boolean;
  onResend: () => void;
}

/**
 * A time in the past, including the 0 that stands for no code sent, enables the button at once.
 */
export function ResendButton({ time, busy, onResend }: ResendButtonProps) {
  // Rounded up, so 59.2 seconds left read as 60 and the button isn't released early: the last
  // fraction of a second still shows as 1.
  const seconds = useCountdownSeconds(time);
  return (
    <Button
      variant="link"
      size="none"
      onClick={onResend}
      disabled={busy || seconds > 0}
      className="self-center rounded-xs text-base font-normal tabular-nums"
    >
      {seconds > 0 ? `Resend in ${seconds}s` : 'Resend email'}
    </Button>
  );
}
