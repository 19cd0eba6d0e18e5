/*
 * Lists hooks in an `ExtensionSection`, which gets functions for the level and the key of an entry
 * and a `HookRow` to draw it with. `hooksScope` and `agentSlug` become one `target`, which decides
 * on changes: the add dialog needs it, and a row gets it only if the hook's own scope is the same.
 * Adding and removing both end in `onChanged`; the list itself is a prop and isn't altered here.
 */
import { TerminalSquare } from 'lucide-react';
import type { HookEntry, ScopeStatusMap } from '../../../shared/types';
import { withKeys } from '../../lib/with-keys';
import { type ExtensionTarget, removeHook } from '../../services/extensions';
import { Chip } from '../sidebar/Chip';
import { AddHookDialog } from './AddHookDialog';
import { ExtensionRow, type RowFrame } from './ExtensionRow';
import { ExtensionSection, type SectionLook } from './ExtensionSection';
import { handFocusToNeighbour } from './focus-handover';
import { RowRemoveButton } from './RowRemoveButton';
import { ScopeStatusNotice } from './ScopeBadge';

interface HooksSectionProps extends SectionLook {
  hooks: readonly HookEntry[];
  scopeStatus?: ScopeStatusMap;
  /** Sources whose hooks are switched on; all are without it. */
  enabledSources?: ReadonlySet<string>;
  /** By source: all hooks of one file go on and off together. */
  onToggle?: (source: string, isOn: boolean) => void;
  /** The level whose hooks can be added and removed here; without it none can. */
  hooksScope?: string;
  /**
   * Has no effect without `hooksScope`, as it is used just as a part of `target`.
   */
  agentSlug?: string;
  /** After one was added or removed: the list is to be loaded again. */
  onChanged?: () => void;
}

const scopeOf = ({ scope }: HookEntry): string => scope || 'agent';
/**
 * Need not be unique: a source with hooks for two events can give two entries with one key, and a
 * switch by that key then concerns both.
 */
const sourceOf = ({ source }: HookEntry): string => source;

/** Commands that run around what agents do. */
export function HooksSection(props: HooksSectionProps) {
  // What isn't named here goes on to the section as `look`, so a new prop of this component must
  // be taken out by name.
  const { hooks, scopeStatus, enabledSources, onToggle, hooksScope, agentSlug, onChanged, ...look } = props;
  // Compares with `undefined`, so an empty scope still makes a target.
  const target = hooksScope === undefined ? undefined : { scope: hooksScope, agentSlug };
  return (
    <ExtensionSection
      look={look}
      title="Hooks"
      items={hooks}
      scopeOf={scopeOf}
      keyOf={sourceOf}
      enabled={enabledSources}
      onToggle={onToggle}
      counted="available"
      notice={<ScopeStatusNotice scopeStatus={scopeStatus} />}
      defaultHint={
        <>
          No hooks configured. Add a <code>hooks.json</code> to <code>~/.kavu/hooks/</code> or a plugin's hooks folder.
        </>
      }
      row={(hook, frame) => (
        <HookRow
          hook={hook}
          frame={frame}
          target={hook.scope === target?.scope ? target : undefined}
          onChanged={onChanged}
        />
      )}
      add={
        target && {
          label: 'Add',
          dialog: (dialog) => <AddHookDialog {...dialog} target={target} onAdded={onChanged} />,
        }
      }
    />
  );
}

interface HookRowProps {
  hook: HookEntry;
  frame: RowFrame;
  /** Present where its parts can be removed. */
  target?: ExtensionTarget;
  onChanged?: () => void;
}

/**
 * Matchers and commands are keyed by their JSON text, as no id is at hand. A matcher is removed as
 * a whole: with the pattern `Bash` and two commands there is one button, and `removeHook` gets the
 * event, the pattern and both commands.
 */
const HookRow = ({ hook: { event, matchers, source }, frame, target, onChanged }: HookRowProps) => (
  <ExtensionRow frame={frame} name={`${event} of ${source}`} title={<Chip className="text-sm">{event}</Chip>}>
    <ul className="flex flex-col gap-1.5">
      {withKeys(matchers, JSON.stringify).map(([key, { pattern, commands }]) => (
        <li key={key} ref={handFocusToNeighbour} className="flex items-start gap-3">
          <div className="min-w-0 flex-1">
            <div className="text-sm wrap-anywhere text-ink-600">{pattern === '*' ? '* (all tools)' : pattern}</div>
            {withKeys(commands, JSON.stringify).map(([place, { command }]) => (
              <div key={place} className="flex items-start gap-1.5 text-ink-700">
                <TerminalSquare size={12} className="mt-1 shrink-0 text-ink-500" aria-hidden="true" />
                <code className="min-w-0 text-sm wrap-anywhere select-text">{command}</code>
              </div>
            ))}
          </div>
          {target && (
            <RowRemoveButton
              what={`hook for ${event}: ${pattern}`}
              remove={() => removeHook(target, { event, matcher: { matcher: pattern, hooks: commands } })}
              onRemoved={onChanged}
            />
          )}
        </li>
      ))}
    </ul>
  </ExtensionRow>
);
