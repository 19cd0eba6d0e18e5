/*
 * Edits who can find an agent, where its new conversations land, whom it may reach and which
 * messages skip approval. Values come from the caller's form and changes go back to it as partial
 * updates, so little state lives here: the visibility choice that can't be stored yet, and the
 * list of reachable agents read from the API. That list feeds the suggestions of the tag inputs
 * and the count of connected agents. The visibility hook and its view are separate exports, so
 * another page can show them without the rest of the panel.
 */
import { useCallback, useState } from 'react';
import { agentAddressOwner, splitAddress } from '../../../../shared/agent-address';
import { formatCount } from '../../../lib/format';
import { useReading } from '../../../lib/useReading';
import { apiJson } from '../../../services/api-client';
import { type AgentFields, getConfigVisibility, type Visibility } from '../../../store/agent-fields';
import type { AgentForm } from '../../../store/useAgentEdits';
import { type Choice, ChoiceGroup } from '../../shared/ChoiceGroup';
import { Field } from '../../shared/Field';
import { SwitchRow } from '../../shared/SwitchRow';
import { TagInput } from '../../shared/TagInput';
import { PanelSection } from './PanelSection';

/**
 * One entry of the API's answer. The address is what a picked suggestion puts into the form's
 * lists.
 */
interface ReachableAgent {
  address: string;
  /** "own", or "connection" for those that contacts share. */
  source: string;
}

/**
 * An example for the empty input: a single user, or everybody of a domain.
 */
const WHO_MAY_DISCOVER = '@ada, *@example.com';
/**
 * Goes further than the example above: it can also name one agent of a user, or everyone with a
 * bare star.
 */
const WHO_NEEDS_NO_APPROVAL = '@ada/research, *@example.com, or * for all';

/**
 * The values are those that getConfigVisibility returns, so a stored setting can be matched to its
 * choice directly.
 */
const visibilities: Choice<Visibility>[] = [
  { value: 'public', label: 'Public', description: 'Any contact can discover and message this agent' },
  { value: 'restricted', label: 'Restricted', description: 'Only selected users or domains can discover this agent' },
  { value: 'private', label: 'Private', description: 'Hidden from contacts, only you can use this agent' },
];

/**
 * Typed by the form field itself, so a value that thread_mode doesn't allow fails to compile.
 */
const threadModes: Choice<AgentFields['thread_mode']>[] = [
  { value: 'main', label: 'Main thread', description: 'Route new A2A conversations into this agent’s main thread' },
  { value: 'per_task', label: 'New thread', description: 'Create a fresh thread for each new A2A conversation' },
  { value: 'per_contact', label: 'Per contact', description: 'Reuse a dedicated thread per contact when possible' },
];

/** Who finds the agent. A choice of people begins empty, so it is remembered here until there is one. */
export function useVisibility({ fields, change }: AgentForm) {
  // Null until somebody chooses in this mounted component; until then the stored setting alone
  // decides.
  const [chosen, setChosen] = useState<Visibility | null>(null);
  const stored = getConfigVisibility(fields);
  // Somebody picks "restricted" for a private agent: is_public stays false and the list is still
  // empty, so the stored setting goes on reading "private". Without this flag the choice would
  // jump back and the input for people would never appear. Once the stored setting no longer reads
  // "private", the flag falls by itself.
  const isForNobody = chosen === 'restricted' && stored === 'private';
  return {
    value: isForNobody ? 'restricted' : stored,
    isForNobody,
    // The choice has to be remembered as well as stored, because "restricted" and "private" both
    // set is_public to false and differ in the list of people.
    choose: (next: Visibility) => {
      setChosen(next);
      // Choosing "private" empties the list, since leftover people would still describe a
      // restricted agent. "Public" leaves it alone, so going on to "restricted" finds the same
      // people again.
      change({ is_public: next === 'public', ...(next === 'private' ? { discoverable_by: [] } : {}) });
    },
  };
}

interface VisibilityChoiceProps {
  form: AgentForm;
  /**
   * Passed in and not created here. A second call of the hook would have its own remembered
   * choice, and the caller's isForNobody could then disagree with what is shown.
   */
  visibility: ReturnType<typeof useVisibility>;
}

/**
 * The input for people follows the shown value, not the stored one, so it is there while the list
 * is still empty.
 */
export const VisibilityChoice = ({
  form: { fields, change },
  visibility: { value, choose },
}: VisibilityChoiceProps) => (
  <>
    <ChoiceGroup label="Visibility" hideLabel choices={visibilities} value={value} onChange={choose} />
    {value === 'restricted' && (
      <Field label="Discoverable by" hint="Add users or domain wildcards who are allowed to discover this agent.">
        <TagInput
          value={fields.discoverable_by}
          placeholder={WHO_MAY_DISCOVER}
          onChange={(discoverable_by) => change({ discoverable_by })}
        />
      </Field>
    )}
  </>
);

/** How the agent meets other people and their agents. Each change takes effect at once. */
export function AgentsPanel({ form, slug }: { form: AgentForm; slug: string }) {
  const { fields, change } = form;
  // The isForNobody flag isn't used in this panel, which has no save step of its own to hold back.
  const visibility = useVisibility(form);
  const { reachable, error } = useReachableAgents(slug);
  // The same addresses are offered for allowed agents and for both approval lists.
  const suggestions = reachable.map(({ address }) => address);
  // Counts agents shared by contacts and leaves out one's own. With two "own" and three
  // "connection" entries the label speaks of three, while all five are suggested.
  const connected = reachable.filter(({ source }) => source === 'connection').length;
  return (
    <div className="flex flex-col gap-10">
      <PanelSection
        title="Visibility"
        text="Controls who can find this agent in the directory. Other agents must discover yours before they can send it messages."
        tourTarget="agent-visibility"
      >
        <VisibilityChoice form={form} visibility={visibility} />
        <SwitchRow
          label="Share channel handles with contacts"
          description="When enabled, users who discover this agent can see its Telegram, Discord, and other channel handles."
          checked={fields.share_channel_handles}
          onChange={(share_channel_handles) => change({ share_channel_handles })}
        />
      </PanelSection>
      <PanelSection
        title="A2A Thread Routing"
        text="Controls where new agent-to-agent conversations land when there is no existing conversation context."
      >
        <ChoiceGroup
          label="A2A Thread Routing"
          hideLabel
          choices={threadModes}
          value={fields.thread_mode}
          onChange={(thread_mode) => change({ thread_mode })}
        />
      </PanelSection>
      <PanelSection
        title="Allowed Agents"
        text="Pick which reachable agents this local agent can collaborate with. Reachable agents include your own agents and agents shared by your contacts."
      >
        <SwitchRow
          label={`Allow all contact agents${fields.use_user_contacts ? ` (${formatCount(connected, 'connected agent')})` : ''}`}
          description={
            fields.use_user_contacts
              ? 'This agent can reach all agents shared by your contacts, including your own agents.'
              : 'Or pick specific own or connected agents this agent can talk to.'
          }
          checked={fields.use_user_contacts}
          onChange={(use_user_contacts) => change({ use_user_contacts })}
        />
        {error && (
          <p role="alert" className="text-sm text-error">
            {error}
          </p>
        )}
        {!fields.use_user_contacts && (
          <TagInput
            aria-label="Allowed agents"
            value={fields.contacts}
            placeholder="Search reachable agents…"
            suggestions={suggestions}
            onChange={(contacts) => change({ contacts })}
          />
        )}
      </PanelSection>
      <PanelSection
        title="Permissions"
        text={
          <>
            By default, every inbound and outbound message requires your approval. Add agents below to skip the approval
            step. Supports wildcards: <code>*</code> approves everyone, <code>*@example.com</code> approves an entire
            domain.
          </>
        }
      >
        <Field label="Receive — auto-accept messages from">
          <TagInput
            value={fields.auto_approve_receive}
            placeholder={WHO_NEEDS_NO_APPROVAL}
            suggestions={suggestions}
            onChange={(auto_approve_receive) => change({ auto_approve_receive })}
          />
        </Field>
        <Field label="Send — auto-approve messages to">
          <TagInput
            value={fields.auto_approve_send}
            placeholder={WHO_NEEDS_NO_APPROVAL}
            suggestions={suggestions}
            onChange={(auto_approve_send) => change({ auto_approve_send })}
          />
        </Field>
      </PanelSection>
    </div>
  );
}

/** Whom this agent could write to, itself left out. */
function useReachableAgents(slug: string) {
  // Keeps the same function between renders and makes a new one when the slug changes, as the
  // filter inside depends on it.
  const read = useCallback(
    async (signal: AbortSignal) => {
      const { agents } = await apiJson<{ agents?: ReachableAgent[] }>('/api/reachable-agents', { signal });
      const isItself = ({ address, source }: ReachableAgent) => source === 'own' && splitAddress(address).slug === slug;
      // An answer without agents counts as an empty list. Addresses for which no owner can be
      // found are dropped along with the agent itself.
      return (agents ?? []).filter((agent) => agentAddressOwner(agent.address) && !isItself(agent));
    },
    [slug],
  );
  // Until there is a value the list is empty, so the panel can be used right away, with no
  // suggestions and a count of zero. A failed read shows its message next to the allowed agents
  // and leaves the form in place.
  const { value: reachable = [], error } = useReading(read, 'Could not load reachable agents');
  return { reachable, error };
}
