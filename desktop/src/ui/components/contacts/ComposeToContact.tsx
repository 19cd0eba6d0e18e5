import { useEffect, useMemo, useState } from 'react';
import { parseAgentAddress, stripLeadingAt } from '../../../shared/agent-address';
import { useA2AStore } from '../../store/useA2AStore';
import { useAgentsStore } from '../../store/useAgentsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { A2AComposeCard } from '../a2a/A2AComposeCard';
import { AgentPickerField } from '../a2a/AgentPickerField';
import { type AgentPickerOption, assistantOptions } from '../a2a/chat-choices';
import { clearComposeTarget, openA2AComposeTab } from '../a2a/compose-target';
import { humanizeSlug } from '../a2a/names';

interface ComposeToContactProps {
  composeTarget: string;
  /** What is known of the agent, where its profile was open. */
  target?: { name: string; description?: string | null; avatarUrl?: string | null };
}

/** The first message to somebody whose profile was open. */
export function ComposeToContact({ composeTarget, target }: ComposeToContactProps) {
  const displayName = useA2AStore((state) => state.composeTargetDisplayName);
  const agents = useAgentsStore((state) => state.agents);
  const profile = useProfileStore((state) => state.profile);
  const [chosen, setChosen] = useState('');
  useEffect(() => void useAgentsStore.getState().loadAgents(), []);

  const assistants = useMemo(() => assistantOptions(profile, agents, composeTarget), [profile, agents, composeTarget]);
  const assistant = assistants.find(({ value, disabled }) => value === chosen && !disabled) ?? assistants[0]!;
  const recipient = recipientOption(composeTarget, displayName, target);
  return (
    <A2AComposeCard
      composeTarget={composeTarget}
      targetDisplayName={displayName}
      sourceAgentSlug={assistant.value || null}
      assistantLabel={assistant.value ? assistant.label : null}
      onCancel={clearComposeTarget}
      onSent={openA2AComposeTab}
      headerControls={
        <div className="flex w-full flex-col gap-2">
          <AgentPickerField
            label="To"
            title="Choose recipient"
            description="Select the person and agent you want to message."
            placeholder="Select target"
            icon="target"
            emptyText="No agent targets available"
            value={composeTarget}
            options={[recipient]}
            onChange={() => {}}
          />
          <AgentPickerField
            label="Assisted by"
            title="Choose your assistant"
            description="Optional. Select one of your own agents to assist with the conversation."
            placeholder="No agent"
            icon="assistant"
            emptyText="No local agents available"
            value={assistant.value}
            options={assistants}
            onChange={setChosen}
          />
        </div>
      }
    />
  );
}

function recipientOption(
  address: string,
  displayName: string | null,
  target: ComposeToContactProps['target'],
): AgentPickerOption {
  const parsed = parseAgentAddress(address);
  const owner = stripLeadingAt(displayName || parsed?.username || address) || address;
  const agent = parsed && (target?.name || humanizeSlug(parsed.slug) || parsed.slug);
  return {
    value: address,
    label: agent ? `${owner} · ${agent}` : owner,
    detail: address,
    ...(agent ? { ownerLabel: owner, agentLabel: agent } : {}),
    description: target?.description ?? '',
    avatarUrl: target?.avatarUrl,
  };
}
