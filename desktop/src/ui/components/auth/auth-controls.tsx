/** The pieces that the sign-in screens are made of. */
import { Mail } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
import { MessageBox } from '../shared/MessageBox';
import { Spinner } from '../shared/Spinner';

/** Fields and buttons of these screens are taller than those of the frame. */
export const authField = 'h-10 rounded-lg px-3.5 text-reading';

/**
 * The subtitle sits inside a paragraph, so pass inline content only. It may be an email address
 * without a space to wrap at, hence `break-words`.
 */
export const AuthHeading = ({ title, subtitle }: { title: string; subtitle?: ReactNode }) => (
  <header className="mb-6 w-full text-center text-balance">
    <h1 className="text-2xl font-semibold tracking-tight text-ink-900">{title}</h1>
    {subtitle && <p className="mt-1.5 text-reading break-words text-ink-500">{subtitle}</p>}
  </header>
);

/**
 * Shows one box at most. An error wins over a notice, so a refusal never stands beside an earlier
 * success text; null and an empty string both count as no message.
 */
export function AuthMessage({ error, notice }: { error: string | null; notice: string | null }) {
  if (!error && !notice) return null;
  return <MessageBox tone={error ? 'error' : 'success'}>{error || notice}</MessageBox>;
}

interface AuthPrimaryButtonProps {
  label: string;
  busy: boolean;
  disabled?: boolean;
  /** Without it the button submits its form. */
  onClick?: () => void;
}

/**
 * `onClick` also decides the type. Without it, a press runs the `onSubmit` of the surrounding
 * AuthForm, so the button has to stand inside one. `busy` blocks the button and adds a spinner;
 * `disabled` only blocks it, as during the countdown before a new code.
 */
export const AuthPrimaryButton = ({ label, busy, disabled = false, onClick }: AuthPrimaryButtonProps) => (
  <Button
    variant="brand"
    type={onClick ? 'button' : 'submit'}
    disabled={busy || disabled}
    onClick={onClick}
    className="h-10 w-full rounded-lg text-reading"
  >
    {busy && <Spinner />}
    {label}
  </Button>
);

export const AuthOrDivider = () => (
  <div className="flex items-center gap-3 py-1 text-xs font-medium tracking-wide text-ink-500">
    <span className="h-px flex-1 bg-line" />
    OR
    <span className="h-px flex-1 bg-line" />
  </div>
);

interface AuthProviderButtonProps {
  icon?: ReactNode;
  label: string;
  onClick: () => void;
  disabled?: boolean;
}

export const AuthProviderButton = ({ icon, label, onClick, disabled }: AuthProviderButtonProps) => (
  <Button
    variant="secondary"
    disabled={disabled}
    onClick={onClick}
    className="h-10 w-full gap-2.5 rounded-lg bg-raised text-reading text-ink-800"
  >
    {icon}
    {label}
  </Button>
);

/**
 * Serves as both label and placeholder when `placeholderOnly` is set, so the two can't drift
 * apart.
 */
const PLACEHOLDER = 'Email address';

interface EmailFieldProps {
  email: string;
  setEmail: (email: string) => void;
  busy: boolean;
  autoFocus?: boolean;
  /** The placeholder alone says what the field is for. */
  placeholderOnly?: boolean;
}

/**
 * The text belongs to the caller and is passed on as typed, without trimming; the steps that
 * display the address trim it themselves.
 */
export function EmailField({ email, setEmail, busy, autoFocus = false, placeholderOnly = false }: EmailFieldProps) {
  // The icon lies over the input and lets clicks through to it. With a 16px root it ends 30px from
  // the edge (14 + 16), and `pl-10` starts the text at 40px, clear of it.
  return (
    <Field label={placeholderOnly ? PLACEHOLDER : 'Email'} hideLabel={placeholderOnly}>
      <div className="relative flex items-center">
        <Mail size={16} aria-hidden="true" className="pointer-events-none absolute left-3.5 text-ink-500" />
        <Input
          type="email"
          autoComplete="email"
          placeholder={placeholderOnly ? PLACEHOLDER : undefined}
          value={email}
          onChange={(event) => setEmail(event.target.value)}
          disabled={busy}
          autoFocus={autoFocus}
          className={`${authField} pl-10`}
        />
      </div>
    </Field>
  );
}
