/*
 * Reads from the store whether a conversation's agent is on, and offers the switch that changes
 * it. The switch keeps no copy of the setting: a change goes to the store, and the new position
 * appears once the conversation there is updated.
 */
import { useState } from 'react';
import { useA2AStore } from '../../store/useA2AStore';
import { HoverTooltip } from '../shared/HoverTooltip';
import { Switch } from '../shared/Switch';

/** Whether the user's agent answers new messages of a conversation by itself. */
export const useIsAgentOn = (conversationId: string): boolean =>
  useA2AStore(
    ({ conversations }) => conversations.find(({ id }) => id === conversationId)?.agent_processing_enabled !== false,
  );

export function AgentSwitch({ conversationId }: { conversationId: string }) {
  // Only an explicit `false` counts as off, so a conversation absent from the store, or one
  // without the field, reads as on.
  const isOn = useIsAgentOn(conversationId);
  // Disables the switch while a change is being awaited, so a second one cannot overlap it.
  const [isBusy, setBusy] = useState(false);
  const change = async (next: boolean) => {
    setBusy(true);
    await useA2AStore.getState().setAgentProcessingEnabled(conversationId, next);
    setBusy(false);
  };
  return (
    <HoverTooltip
      align="left"
      label={
        isOn
          ? 'Agent on: new messages are processed automatically'
          : 'Agent off: messages are stored without invoking the agent'
      }
    >
      <span className="flex items-center gap-1.5 text-sm text-ink-500">
        <Switch
          aria-label="Automatically process new messages with this agent"
          checked={isOn}
          disabled={isBusy}
          onChange={change}
        />
        <span aria-hidden="true">{isOn ? 'Agent on' : 'Agent off'}</span>
      </span>
    </HoverTooltip>
  );
}
