/*
 * Lists permission rules as one flat list of rows, each with a badge for its section, and lets
 * them be added and removed where a level is given. The rules come in through props and are never
 * changed here: adding and removing go through the extension services, after which `onChanged` has
 * the caller load them again. One table of sections drives the row order, the badges and the
 * choices in the dialog.
 */
import { useMemo, useState } from 'react';
import type { PermissionRules } from '../../../shared/types';
import {
  addPermissionRule,
  type ExtensionTarget,
  type RuleSection,
  removePermissionRule,
} from '../../services/extensions';
import { Chip } from '../sidebar/Chip';
import { AddDialog } from './AddDialog';
import { ChoiceGroup } from './ChoiceGroup';
import { ExtensionRow } from './ExtensionRow';
import { ExtensionSection, type SectionDialogProps, type SectionLook } from './ExtensionSection';
import { Field } from './Field';
import { Input } from './Input';
import { RowRemoveButton } from './RowRemoveButton';

/**
 * A section missing here would have its rules left out of the list and couldn't be chosen in the
 * dialog. `tone` is optional; without it the chip gets no extra class.
 */
const PERMISSION_SECTIONS: readonly { value: RuleSection; label: string; tone?: string }[] = [
  { value: 'allow', label: 'Allow' },
  { value: 'deny', label: 'Deny' },
  { value: 'ask', label: 'Ask', tone: 'bg-accent/12 text-accent' },
];

interface PermissionsSectionProps extends SectionLook {
  permissions: PermissionRules;
  /** The level whose rules these are, where rules can be added and removed; without it none can. */
  permissionsScope?: string;
  agentSlug?: string;
  /** After one was added or removed: the rules are to be loaded again. */
  onChanged?: () => void;
}

/**
 * The rules arrive as one set without a level of their own, so all rows report the same scope.
 */
const sameScope = () => '';
/**
 * The section belongs in the key because the same text may stand in two of them: "allow WebSearch"
 * and "deny WebSearch" are different rows.
 */
const ruleKey = ({ section, rule }: { section: RuleSection; rule: string }): string => `${section} ${rule}`;

/** What agents may do, must ask for and must not do. */
export function PermissionsSection(props: PermissionsSectionProps) {
  const { permissions, permissionsScope, agentSlug, onChanged, ...look } = props;
  // One value switches all editing: when it is undefined, both the remove buttons and the Add
  // dialog are left out.
  const target = permissionsScope === undefined ? undefined : { scope: permissionsScope, agentSlug };
  // Flattens section by section: allow [A, B], deny [C] and ask [] become A, B, C, each tagged
  // with its section. The tag is what removal later sends along with the text.
  const rules = useMemo(
    () => PERMISSION_SECTIONS.flatMap(({ value }) => permissions[value].map((rule) => ({ section: value, rule }))),
    [permissions],
  );
  return (
    <ExtensionSection
      look={look}
      title="Permissions"
      items={rules}
      scopeOf={sameScope}
      keyOf={ruleKey}
      defaultHint="No permissions configured. Use Add to create a rule."
      row={({ section, rule }, frame) => (
        <ExtensionRow
          frame={frame}
          name={rule}
          title={
            <>
              <SectionBadge section={section} />
              <code className="min-w-0 flex-1 text-sm font-normal select-text">{rule}</code>
            </>
          }
          end={
            target && (
              <RowRemoveButton
                what={`rule ${rule}`}
                remove={() => removePermissionRule(target, section, rule)}
                onRemoved={onChanged}
                failure="Failed to remove permission rule"
              />
            )
          }
        />
      )}
      add={
        target && {
          label: 'Add',
          // The section supplies the dialog's opening and closing props; only the target and the
          // reload are added here.
          dialog: (dialog) => <AddPermissionRuleDialog {...dialog} target={target} onAdded={onChanged} />,
        }
      }
    />
  );
}

function SectionBadge({ section }: { section: RuleSection }) {
  // The lookup finds an entry because the rows take their sections from this same table, which is
  // what the `!` relies on.
  const { label, tone } = PERMISSION_SECTIONS.find(({ value }) => value === section)!;
  return <Chip className={tone}>{label}</Chip>;
}

interface AddPermissionRuleDialogProps extends SectionDialogProps {
  target: ExtensionTarget;
  onAdded?: () => void;
}

/**
 * Serves as first state and as reset value. Changes spread it into a new object, so it stays as it
 * is.
 */
const empty = { section: 'allow' as RuleSection, rule: '' };

/**
 * Blank text keeps the dialog from being ready, and the rule is trimmed on submit: " WebSearch "
 * is sent as "WebSearch".
 */
function AddPermissionRuleDialog({ target, ...dialog }: AddPermissionRuleDialogProps) {
  const [form, setForm] = useState(empty);
  return (
    <AddDialog
      {...dialog}
      title="Add Permission Rule"
      submitLabel="Add Rule"
      isReady={form.rule.trim() !== ''}
      add={() => addPermissionRule(target, form.section, form.rule.trim())}
      onReset={() => setForm(empty)}
    >
      <ChoiceGroup
        inline
        label="Section"
        choices={PERMISSION_SECTIONS}
        value={form.section}
        onChange={(section) => setForm({ ...form, section })}
      />
      <Field label="Rule">
        <Input
          placeholder="e.g. Bash(git *), Read(/src/**), WebSearch"
          value={form.rule}
          onChange={({ target }) => setForm({ ...form, rule: target.value })}
        />
      </Field>
    </AddDialog>
  );
}
