/*
 * Sets up SecretInput as a password field under a label. `suggestion` becomes the autocomplete
 * value, which tells a password manager whether to offer a saved password or a new one; the
 * remaining props pass through unchanged.
 */
import { Field } from '../shared/Field';
import { SecretInput } from '../shared/SecretInput';
import { authField } from './auth-controls';

interface PasswordFieldProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  suggestion: 'current-password' | 'new-password';
  busy: boolean;
  isShown: boolean;
  /** Without it another field's switch shows this one too. */
  onShownChange?: (isShown: boolean) => void;
  autoFocus?: boolean;
}

export function PasswordField({ label, suggestion, busy, ...rest }: PasswordFieldProps) {
  return (
    <Field label={label}>
      <SecretInput kind="password" autoComplete={suggestion} disabled={busy} className={authField} {...rest} />
    </Field>
  );
}
