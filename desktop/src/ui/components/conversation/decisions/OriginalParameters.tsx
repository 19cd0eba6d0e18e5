import { ChevronRight } from 'lucide-react';
import { useMemo } from 'react';
import type { PermissionRequest } from '../../../../shared/types';
import { isPlainObject } from '../../../../shared/values';
import { redactSecrets } from '../../../lib/redact';
import { showHiddenCharacters } from './texts';

interface OriginalParametersProps {
  request: Pick<PermissionRequest, 'toolName' | 'input'>;
  /** Whether they are in sight from the start. */
  isOpen?: boolean;
}

/** What the agent wants to call, exactly as it asked for it; only passwords are left out. */
export function OriginalParameters({ request: { toolName, input }, isOpen = false }: OriginalParametersProps) {
  const text = useMemo(() => {
    const parameters = isPlainObject(input?.tool_input) ? input.tool_input : (input ?? {});
    return showHiddenCharacters(JSON.stringify(redactSecrets(parameters), null, 2));
  }, [input]);
  return (
    <details open={isOpen} className="group/details min-w-0">
      <summary className="flex w-fit cursor-default list-none items-center gap-1 rounded-xs text-base text-ink-500 hover:text-ink-700">
        <ChevronRight size={13} aria-hidden="true" className="transition-transform group-open/details:rotate-90" />
        Original parameters
        <span className="ml-1 font-mono text-sm wrap-anywhere">{toolName}</span>
      </summary>
      <pre
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without it the keyboard could not scroll the text
        tabIndex={0}
        className="mt-2 max-h-80 overflow-y-auto rounded-lg bg-ink-900/5 px-3 py-2 font-mono text-sm/[18px] wrap-anywhere whitespace-pre-wrap text-ink-800 -outline-offset-2"
      >
        {text}
      </pre>
    </details>
  );
}
