import { Eye, EyeOff } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Button } from './Button';
import { Input } from './Input';
import { mergeClassNames } from './mergeClassNames';

interface SecretInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  /** What it holds, for the switch's name: "password", "key". */
  kind: string;
  onChange: (value: string) => void;
  isShown: boolean;
  /** Without it another field's switch shows this one too. */
  onShownChange?: (isShown: boolean) => void;
}

/** A field that hides what is typed until it is asked to show it. */
export function SecretInput({ kind, onChange, isShown, onShownChange, className, ...rest }: SecretInputProps) {
  const Icon = isShown ? EyeOff : Eye;
  return (
    <div className="relative flex items-center">
      <Input
        type={isShown ? 'text' : 'password'}
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
        className={mergeClassNames(className, onShownChange && 'pr-10')}
        {...rest}
      />
      {onShownChange && (
        <Button
          variant="ghost-icon"
          size="icon-sm"
          aria-label={`${isShown ? 'Hide' : 'Show'} ${kind}`}
          onClick={() => onShownChange(!isShown)}
          className="absolute right-2"
        >
          <Icon size={15} aria-hidden="true" />
        </Button>
      )}
    </div>
  );
}
