import { Eye, EyeOff } from 'lucide-react';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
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

export function PasswordField(props: PasswordFieldProps) {
  const { label, value, onChange, suggestion, busy, isShown, onShownChange, autoFocus } = props;
  const Icon = isShown ? EyeOff : Eye;
  return (
    <Field label={label}>
      <div className="relative flex items-center">
        <Input
          type={isShown ? 'text' : 'password'}
          autoComplete={suggestion}
          spellCheck={false}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          disabled={busy}
          autoFocus={autoFocus}
          className={`${authField} ${onShownChange ? 'pr-11' : ''}`}
        />
        {onShownChange && (
          <Button
            variant="ghost-icon"
            size="icon"
            aria-label={isShown ? 'Hide password' : 'Show password'}
            onClick={() => onShownChange(!isShown)}
            className="absolute right-1.5"
          >
            <Icon size={16} aria-hidden="true" />
          </Button>
        )}
      </div>
    </Field>
  );
}
