import { type ReactNode, useState } from 'react';
import type { AgentField } from '../../../store/agent-fields';
import { type AgentForm, saveAgent } from '../../../store/useAgentEdits';
import { takeAgentsError } from '../../../store/useAgentsStore';
import { SaveRow } from '../../shared/SaveRow';

interface SavedPartProps {
  form: AgentForm;
  /** What stands in it. "Cancel" puts back these alone; "Save" saves all that was changed of the agent. */
  names: readonly AgentField[];
  /** Of the agent; a new one is saved as a whole. */
  slug?: string;
  save?: (slug: string) => Promise<boolean>;
  disabled?: boolean;
  children: ReactNode;
}

/** Fields with what saves them, once they were changed. */
export function SavedPart({ form, names, slug, save = saveAgent, disabled, children }: SavedPartProps) {
  const [error, setError] = useState<string | null>(null);
  const isChanged = form.isChanged(...names);
  if (slug === undefined) return children;
  const submit = async () => {
    setError(null);
    if (!(await save(slug))) setError(takeAgentsError());
  };
  return (
    <form
      className="flex min-w-0 flex-col gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (isChanged && !disabled) void submit();
      }}
    >
      {children}
      {names.map((name) => (
        <Elsewhere key={name} value={form.elsewhere(name)} />
      ))}
      <SaveRow
        isDirty={isChanged}
        isSaving={form.isSaving(...names)}
        error={isChanged ? error : null}
        disabled={disabled}
        onCancel={() => {
          setError(null);
          form.undo(...names);
        }}
      />
    </form>
  );
}

/** Two devices change the same thing: nobody replaces what they haven't seen. */
function Elsewhere({ value }: { value: unknown }) {
  if (value === undefined) return null;
  return (
    <p role="status" className="text-sm text-pretty text-ink-600">
      This was changed elsewhere meanwhile
      {typeof value === 'string' && value && (
        <>
          {' '}
          to <q className="wrap-anywhere whitespace-pre-line">{value}</q>
        </>
      )}
      . Cancel takes that over.
    </p>
  );
}
