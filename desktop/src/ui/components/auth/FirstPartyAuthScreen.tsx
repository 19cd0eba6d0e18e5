/*
 * Shows one sign-in step at a time. A flow store made for this screen holds the current step, and
 * the matching component gets the whole flow to read from and to call.
 */
import { type ComponentType, useState } from 'react';
import { useStore } from 'zustand';
import { AppIcon, AuthFrame } from './AuthFrame';
import { PasswordStep, ResetCodeStep, ResetPasswordStep, ResetRequestStep } from './password-steps';
import { createSignInFlow, type SignInFlow, type SignInStep } from './sign-in-flow';
import { CodeStep, EmailStep } from './sign-in-steps';

const steps: Record<SignInStep, ComponentType<{ flow: SignInFlow }>> = {
  email: EmailStep,
  code: CodeStep,
  password: PasswordStep,
  'reset-request': ResetRequestStep,
  'reset-code': ResetCodeStep,
  'reset-password': ResetPasswordStep,
};

/** Signing in or up: with a code sent by e-mail, a password, or an account elsewhere. */
export function FirstPartyAuthScreen({ onBack }: { onBack: () => void }) {
  // Created once per mount, so what was typed outlasts a change of step. The flow keeps the
  // `onBack` of the first render.
  const [store] = useState(() => createSignInFlow(onBack));
  const flow = useStore(store);
  const Step = steps[flow.step];
  // The key remounts the frame with each step, so the rise animation and the autofocus run again.
  return (
    <AuthFrame key={flow.step} onBack={flow.back}>
      <AppIcon />
      <div className="h-5" />
      <Step flow={flow} />
    </AuthFrame>
  );
}
