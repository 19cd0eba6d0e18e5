/*
 * Collects an event, a tool matcher and a command, and adds them as one hook to the given target.
 * All fields live in one state object; AddDialog runs the submission through `add` and asks for
 * the fields to be emptied through `onReset`. The events are split into two groups that share a
 * single value, so choosing in one group replaces a choice made in the other.
 */
import { useState } from 'react';
import { addHook, type ExtensionTarget } from '../../services/extensions';
import { AddDialog } from './AddDialog';
import { Button } from './Button';
import { ChoiceGroup } from './ChoiceGroup';
import type { SectionDialogProps } from './ExtensionSection';
import { Field } from './Field';
import { Input } from './Input';
import { mergeClassNames } from './mergeClassNames';
import { OptionalLabel } from './OptionalLabel';

/**
 * The event name serves as both value and label, so what the user reads is exactly what is sent.
 */
const choices = (events: readonly string[]) => events.map((event) => ({ value: event, label: event }));
const PRIMARY_HOOK_EVENTS = choices(['PreToolUse', 'PostToolUse', 'Stop']);
const MORE_HOOK_EVENTS = choices([
  'PostToolUseFailure',
  'SubagentStop',
  'UserPromptSubmit',
  'SessionStart',
  'PermissionRequest',
]);

/**
 * Serves as the first state and as the reset value. Updates must go on copying the form, since
 * changing this object in place would alter what a reset restores.
 */
const empty = { event: 'PreToolUse', showsMore: false, matcher: '', command: '' };

interface AddHookDialogProps extends SectionDialogProps {
  target: ExtensionTarget;
  onAdded?: () => void;
}

/**
 * `target` is taken out for addHook, and the rest goes on to AddDialog unchanged. A matcher left
 * blank is sent as '*', and a command of spaces alone keeps the submit button disabled because it
 * is trimmed before the test.
 */
export function AddHookDialog({ target, ...dialog }: AddHookDialogProps) {
  const [form, setForm] = useState(empty);
  const { event, showsMore, matcher, command } = form;
  const onEvent = (next: string) => setForm({ ...form, event: next });
  // Keeps the "More..." button highlighted while the second group is folded away: with
  // 'SessionStart' chosen, no entry of the visible group matches.
  const isOfMore = MORE_HOOK_EVENTS.some(({ value }) => value === event);
  return (
    <AddDialog
      {...dialog}
      title="Add Hook"
      submitLabel="Add Hook"
      isReady={command.trim() !== ''}
      add={() =>
        addHook(target, {
          event,
          matcher: { matcher: matcher.trim() || '*', hooks: [{ type: 'command', command: command.trim() }] },
        })
      }
      onReset={() => setForm(empty)}
    >
      <div className="flex flex-col items-start gap-1.5">
        <div className="flex flex-wrap items-end gap-2">
          <ChoiceGroup inline label="Event" choices={PRIMARY_HOOK_EVENTS} value={event} onChange={onEvent} />
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={showsMore}
            onClick={() => setForm({ ...form, showsMore: !showsMore })}
            className={mergeClassNames('mb-0.5', (showsMore || isOfMore) && 'bg-surface-tertiary text-ink-900')}
          >
            More...
          </Button>
        </div>
        {showsMore && (
          <ChoiceGroup
            inline
            hideLabel
            label="More events"
            choices={MORE_HOOK_EVENTS}
            value={event}
            onChange={onEvent}
          />
        )}
      </div>
      <Field label={<OptionalLabel text="Tool Matcher" note="leave empty for all tools" />}>
        <Input
          placeholder="e.g. Bash, Edit|Write, *"
          value={matcher}
          onChange={({ target }) => setForm({ ...form, matcher: target.value })}
        />
      </Field>
      <Field label="Command">
        <Input
          placeholder="e.g. ~/.kavu/hooks/guard.sh"
          value={command}
          onChange={({ target }) => setForm({ ...form, command: target.value })}
        />
      </Field>
    </AddDialog>
  );
}
