/*
 * Holds the password side of signing in: entering a password, and the three stages of a reset,
 * which are asking for a code, typing it and choosing a new password. The steps keep no values of
 * their own. They read text, busy state and messages from the flow, send edits back through
 * `flow.change`, and submit by calling a flow method; the next step appears when the flow changes
 * its `step`.
 */
import { Button } from '../shared/Button';
import { AuthForm } from './AuthForm';
import { AuthHeading, AuthMessage, AuthPrimaryButton, EmailField } from './auth-controls';
import { PasswordField } from './PasswordField';
import { resetResendTime, type SignInFlow } from './sign-in-flow';
import { ResendButton } from './sign-in-steps';
import { useCountdownSeconds } from './useCountdownSeconds';
import { VerificationCodeInput } from './VerificationCodeInput';

interface StepProps {
  flow: SignInFlow;
}

/**
 * `showPassword` lives in the flow and is the same flag that ResetPasswordStep uses. The address
 * is trimmed for display only.
 */
export function PasswordStep({ flow }: StepProps) {
  return (
    <>
      <AuthHeading title="Continue with password" subtitle={flow.email.trim()} />
      <AuthForm onSubmit={flow.submitPassword} busy={flow.busy}>
        <PasswordField
          label="Password"
          value={flow.password}
          onChange={(password) => flow.change({ password })}
          suggestion="current-password"
          busy={flow.busy}
          isShown={flow.showPassword}
          onShownChange={(showPassword) => flow.change({ showPassword })}
          autoFocus
        />
        <Button
          variant="link"
          size="none"
          onClick={flow.forgotPassword}
          className="self-start rounded-xs text-base font-normal"
        >
          Forgot password?
        </Button>
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton label="Continue" busy={flow.busy} />
      </AuthForm>
    </>
  );
}

export function ResetRequestStep({ flow }: StepProps) {
  // Seconds until another code may be requested. At 12 the button is blocked and reads "Send code
  // in 12s"; at 0 it reads "Send code" and can be pressed.
  const seconds = useCountdownSeconds(resetResendTime(flow));
  return (
    <>
      <AuthHeading title="Reset password" subtitle="Enter your email and we’ll send a verification code." />
      <AuthForm onSubmit={flow.requestResetCode} busy={flow.busy}>
        <EmailField email={flow.email} setEmail={(email) => flow.change({ email })} busy={flow.busy} autoFocus />
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton
          label={seconds > 0 ? `Send code in ${seconds}s` : 'Send code'}
          busy={flow.busy}
          disabled={seconds > 0}
        />
      </AuthForm>
    </>
  );
}

export function ResetCodeStep({ flow }: StepProps) {
  const email = <b className="font-semibold text-ink-800">{flow.email.trim()}</b>;
  // The origin changes the wording only. From 'login' the user did not ask for the code on the
  // request step, so the text says that it was already sent; both cases submit through the same
  // method.
  const subtitle =
    flow.resetOrigin === 'login' ? (
      <>Enter the code we already sent to {email}, then choose a new password.</>
    ) : (
      <>Enter the password reset code we sent to {email}.</>
    );
  // The resend button takes its time from `resetResendTime`, as ResetRequestStep does, so moving
  // between the two steps doesn't shorten the wait. It calls `resendAuthCode`, not the form's
  // submit method.
  return (
    <>
      <AuthHeading title="Check your inbox" subtitle={subtitle} />
      <AuthForm onSubmit={flow.submitResetCode} busy={flow.busy}>
        <VerificationCodeInput value={flow.code} onChange={(code) => flow.change({ code })} busy={flow.busy} />
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton label="Continue" busy={flow.busy} />
        <ResendButton time={resetResendTime(flow)} busy={flow.busy} onResend={() => void flow.resendAuthCode()} />
      </AuthForm>
    </>
  );
}

/**
 * One switch shows or hides both entries: only the first field gets `onShownChange`, and the
 * second follows the same `showPassword`. Nothing is compared here; both texts are in the flow
 * when `submitNewPassword` runs, so a message about them arrives as `flow.error`.
 */
export function ResetPasswordStep({ flow }: StepProps) {
  return (
    <>
      <AuthHeading title="Set a new password" subtitle="Use at least 8 characters." />
      <AuthForm onSubmit={flow.submitNewPassword} busy={flow.busy}>
        <PasswordField
          label="New password"
          value={flow.newPassword}
          onChange={(newPassword) => flow.change({ newPassword })}
          suggestion="new-password"
          busy={flow.busy}
          isShown={flow.showPassword}
          onShownChange={(showPassword) => flow.change({ showPassword })}
          autoFocus
        />
        <PasswordField
          label="Confirm password"
          value={flow.confirmPassword}
          onChange={(confirmPassword) => flow.change({ confirmPassword })}
          suggestion="new-password"
          busy={flow.busy}
          isShown={flow.showPassword}
        />
        <AuthMessage error={flow.error} notice={flow.notice} />
        <AuthPrimaryButton label="Set new password" busy={flow.busy} />
      </AuthForm>
    </>
  );
}
