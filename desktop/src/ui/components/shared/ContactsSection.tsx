/*
 * Lists contacts grouped by owner and lets the user decide whether agents here may message them,
 * for a whole group or one agent at a time. What is shown is worked out from the permission levels
 * in the props; a press goes from a card up to `decide`, which saves rules for the workspace and
 * then asks the parent to reload. The new choice therefore appears when fresh rules arrive, not at
 * the press. The section holds the addresses being saved and the last error, and shares the former
 * with the cards to lock their controls.
 */
import { ChevronRight } from 'lucide-react';
import { useContext, useMemo, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { Contact, PermissionLevels, PermissionRules } from '../../../shared/types';
import {
  agentMessagingRule,
  commonEffectiveDecision,
  groupAvailableDecisions,
  groupRecipientsByOwner,
  type MessagingDecision,
  type RecipientDecision,
  type RecipientGroup,
  recipientMessagingDecision,
} from '../../lib/messaging-rules';
import { decideWorkspaceRules } from '../../services/extensions';
import { AgentAvatar } from './AgentAvatar';
import { Button } from './Button';
import { PartlyReadContext, type SectionLook } from './ExtensionSection';
import { MessageBox } from './MessageBox';
import { MessagingChoiceControl } from './MessagingChoiceControl';
import { mergeClassNames } from './mergeClassNames';
import { Spinner } from './Spinner';

interface ContactsSectionProps extends Pick<SectionLook, 'description' | 'emptyHint'> {
  contacts: readonly Contact[];
  /** The current project's rules, where decisions are written. */
  permissions: PermissionRules;
  /**
   * Its `workspace` entry is replaced by `permissions` before anything is decided.
   */
  permissionLevels: PermissionLevels;
  /** Whether all levels could be read; otherwise nothing can be decided. */
  permissionLevelsAvailable: boolean;
  workspaceId: string;
  /** After a decision was saved: the rules are to be loaded again. */
  onChanged?: () => void;
}

/** To whom an agent may write from this project: always, after asking or never. */
export function ContactsSection(props: ContactsSectionProps) {
  const { contacts, permissions, permissionLevels, permissionLevelsAvailable, workspaceId, onChanged } = props;
  const { description, emptyHint = 'No contacts yet. Agents you connect with will appear here.' } = props;
  const isPartlyRead = useContext(PartlyReadContext);
  // Addresses whose decision is on its way. Saves from different cards may overlap, so this is a
  // list and not one flag.
  const [saving, setSaving] = useState<readonly string[]>([]);
  const [error, setError] = useState<string | null>(null);
  // Regrouped only when the parent passes another array, not at each change of `saving` or
  // `error`.
  const groups = useMemo(() => groupRecipientsByOwner(contacts), [contacts]);
  // The spread comes first so that `permissions` wins for the workspace level; the other levels
  // stay as they were read.
  const levels = { ...permissionLevels, workspace: permissions };

  // Serves both the group control, with all addresses of a card, and a single row, with one. It
  // catches failures itself, so the cards need not wait for it.
  const decide = async (addresses: string[], decision: MessagingDecision) => {
    if (!workspaceId || !addresses.length) return;
    setError(null);
    // Built from the previous state, since another save may have changed the list after this
    // render.
    setSaving((before) => [...before, ...addresses]);
    try {
      // All addresses go in one call, one rule each. `onChanged` must wait for it, or the reload
      // could start before the rules are saved.
      await decideWorkspaceRules(workspaceId, addresses.map(agentMessagingRule), decision);
      onChanged?.();
    } catch (caught) {
      reportHandled(caught);
      // `onChanged` is skipped after a failed save, so the cards go on showing the decision from
      // the rules they have.
      setError(errorText(caught, 'Failed to update recipient permission'));
    } finally {
      // Takes out only this call's addresses. If a and b were being saved and c joined them, the
      // end of the first save leaves c, and its row stays locked. Being in `finally`, it also
      // unlocks after a failure.
      setSaving((before) => before.filter((address) => !addresses.includes(address)));
    }
  };

  // Without all levels the cards still appear, but read-only, with a message saying why.
  return (
    <section aria-label="Recipients" className="flex min-w-0 flex-col gap-3">
      {description && <p className="text-sm text-pretty text-ink-500">{description}</p>}
      {groups.length === 0 && !isPartlyRead && <p className="text-pretty text-ink-500">{emptyHint}</p>}
      {error && <MessageBox tone="error">{error}</MessageBox>}
      {groups.length > 0 && !permissionLevelsAvailable && (
        <MessageBox tone="info">Connect the permissions workspace to manage recipient decisions.</MessageBox>
      )}
      {groups.map((group) => (
        <RecipientCard
          key={group.key}
          group={group}
          decisionOf={(address) => recipientMessagingDecision(levels, address)}
          isSaving={(address) => saving.includes(address)}
          isReadOnly={!permissionLevelsAvailable}
          onDecide={decide}
        />
      ))}
    </section>
  );
}

interface RecipientCardProps {
  group: RecipientGroup;
  decisionOf: (address: string) => RecipientDecision;
  isSaving: (address: string) => boolean;
  isReadOnly: boolean;
  /**
   * Gets every address of the group or just one, depending on which control was pressed.
   */
  onDecide: (addresses: string[], decision: MessagingDecision) => void;
}

function RecipientCard({ group, decisionOf, isSaving, isReadOnly, onDecide }: RecipientCardProps) {
  // Kept per card, so a reload that yields the same group key leaves an open card open.
  const [isExpanded, setExpanded] = useState(false);
  const { displayName, agents } = group;
  // In the order of `agents`; the expanded rows look their result up by index.
  const results = agents.map(({ address }) => decisionOf(address));
  // One agent being saved locks the group's control, as that would write the same address again.
  // With a being saved and b idle, b's own row can still be used.
  const isBusy = agents.some(({ address }) => isSaving(address));
  return (
    <div className="flex flex-col gap-2.5 rounded-lg border border-line p-2.5">
      <div className="flex items-center gap-2">
        <Button
          variant="ghost"
          size="icon-sm"
          aria-expanded={isExpanded}
          aria-label={`${isExpanded ? 'Collapse' : 'Expand'} ${displayName}`}
          onClick={() => setExpanded(!isExpanded)}
        >
          <ChevronRight
            size={14}
            aria-hidden="true"
            className={mergeClassNames('transition-transform', isExpanded && 'rotate-90')}
          />
        </Button>
        <AgentAvatar avatarUrl={agents[0]?.avatarUrl} slug={agents[0]?.slug} name={displayName} size={24} label="" />
        <div className="min-w-0 flex-1">
          <div className="truncate font-medium text-ink-800">{displayName}</div>
          <div className="truncate text-sm text-ink-500">
            {agents.length === 1 ? agents[0]?.address : `${agents.length} agents`}
          </div>
        </div>
        {isBusy && <Spinner />}
      </div>
      <MessagingChoiceControl
        label={`Messaging permission for ${displayName}`}
        selected={commonEffectiveDecision(results)}
        available={groupAvailableDecisions(results)}
        disabled={isReadOnly || isBusy}
        onSelect={(decision) =>
          onDecide(
            agents.map(({ address }) => address),
            decision,
          )
        }
      />
      {isExpanded && (
        <ul aria-label={`Agents of ${displayName}`} className="flex flex-col divide-y divide-line">
          {agents.map(({ address, name, slug }, index) => {
            // Present for each index, because `results` is mapped from the same `agents` in the
            // same render.
            const { effective, available, blockingRule } = results[index]!;
            return (
              <li key={address} className="flex flex-col gap-2 py-2.5 last:pb-0">
                <div className="flex items-center gap-2">
                  <div className="min-w-0 flex-1">
                    <div className="truncate text-ink-800">{name || slug || address}</div>
                    <div className="truncate text-sm text-ink-500">{address}</div>
                  </div>
                  {isSaving(address) && <Spinner />}
                </div>
                <MessagingChoiceControl
                  label={`Messaging permission for ${name || address}`}
                  selected={effective}
                  available={available}
                  disabled={isReadOnly || isSaving(address)}
                  onSelect={(decision) => onDecide([address], decision)}
                />
                {blockingRule && (
                  <p className="truncate text-sm text-ink-500" title={blockingRule}>
                    Controlled by {blockingRule}
                  </p>
                )}
              </li>
            );
          })}
        </ul>
      )}
    </div>
  );
}
