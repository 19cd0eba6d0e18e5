import { useMemo } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { redactSecrets } from '../../../lib/redact';
import { mergeClassNames } from '../../shared/mergeClassNames';

/** Values exactly as an agent gave them; only passwords are left out. */
export function Parameters({ value, className }: { value: unknown; className?: string }) {
  const text = useMemo(() => showHiddenCharacters(JSON.stringify(redactSecrets(value), null, 2)), [value]);
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard could not scroll the text
      tabIndex={0}
      className={mergeClassNames(
        'max-h-[max(5rem,min(20rem,30vh))] fade-rest overflow-y-auto rounded-lg bg-ink-900/5 px-3 py-2 font-mono text-sm/[18px] wrap-anywhere whitespace-pre-wrap text-ink-800 -outline-offset-2',
        className,
      )}
    >
      {text}
    </pre>
  );
}
