/*
 * Shows the Markdown documents that describe an agent's persona, each in a text area with its own
 * controls for saving. The `documents` table drives the rendering, and its names are also the
 * form's field names. While the documents are unavailable nothing can be edited and a notice
 * explains why, though `useSlow` holds it back during a short loading.
 */
import { useEffect, useState } from 'react';
import type { AgentForm } from '../../../store/useAgentEdits';
import { Field } from '../../shared/Field';
import { MessageBox } from '../../shared/MessageBox';
import { Textarea } from '../../shared/Textarea';
import { SavedPart } from './SavedPart';

/** Until then it is no news that the documents aren't there. */
const PERSONA_UNAVAILABLE_NOTICE_DELAY_MS = 2000;

interface PersonaPanelProps {
  form: AgentForm;
  slug: string;
  loading: boolean;
  docsAvailable: boolean;
  docsError?: string;
}

/**
 * `as const` keeps each `name` a literal type, which lets it index `form.fields` and pass as a
 * field name to `SavedPart`. `sample` serves only as the placeholder and doesn't become part of
 * the form.
 */
const documents = [
  {
    name: 'soul_md',
    label: 'Soul',
    hint: 'Always-on system-prompt guidance for personality, values, tone, boundaries, and decision style.',
    sample: [
      '# Core Truths',
      'Be genuinely helpful, not performatively helpful.',
      '# Boundaries',
      'Private things stay private.',
      '# Vibe',
      'Concise when needed, thorough when it matters.',
    ].join('\n\n'),
  },
  {
    name: 'identity_md',
    label: 'Identity',
    hint: 'System-prompt self-description for who the agent is, how it should present itself, and stable role traits.',
    sample: [
      '- **Name:** Default',
      '- **Emoji:** 🪐',
      '- **Creature:** AI assistant',
      '- **Vibe:** Thoughtful, concise, technically sharp',
    ].join('\n'),
  },
] as const;

/** What the agent is told about itself, as Markdown. */
export function PersonaPanel({ form, slug, loading, docsAvailable, docsError }: PersonaPanelProps) {
  // With no documents there, the notice appears at once when loading is over, but only after the
  // delay while loading goes on.
  const isSlow = useSlow(loading);
  return (
    <div className="flex flex-col gap-8">
      {!docsAvailable && (!loading || isSlow) && (
        <MessageBox tone="warning">{docsError || 'Persona files are currently unavailable for this agent.'}</MessageBox>
      )}
      {documents.map(({ name, label, hint, sample }) => (
        <SavedPart key={name} form={form} names={[name]} slug={slug} disabled={!docsAvailable}>
          <Field label={label} hint={hint}>
            <Textarea
              value={form.fields[name]}
              placeholder={sample}
              spellCheck={false}
              // What was typed before they went away can still be read and copied.
              readOnly={!docsAvailable && form.isChanged(name)}
              disabled={!docsAvailable && !form.isChanged(name)}
              onChange={({ target }) => form.change({ [name]: target.value })}
              className="min-h-40 resize-y"
            />
          </Field>
        </SavedPart>
      ))}
    </div>
  );
}

function useSlow(isLoading: boolean): boolean {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    if (!isLoading) return;
    const timer = setTimeout(() => setSlow(true), PERSONA_UNAVAILABLE_NOTICE_DELAY_MS);
    // Runs when loading ends or the panel goes away. Resetting the flag gives the next loading its
    // full delay again: one of 1.5 seconds never sets it, one of 3 seconds has it set for the last
    // second.
    return () => {
      clearTimeout(timer);
      setSlow(false);
    };
  }, [isLoading]);
  return isSlow;
}
