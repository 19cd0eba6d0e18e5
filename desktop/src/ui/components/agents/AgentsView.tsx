import { Bot } from 'lucide-react';
import { useEffect } from 'react';
import { onReturn } from '../../lib/on-return';
import { agentKey } from '../../store/agent-records';
import { useAgentsStore } from '../../store/useAgentsStore';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { AgentEditor } from './AgentEditor';
import { ExternalAgentProfile } from './ExternalAgentProfile';
import { NewAgentForm } from './NewAgentForm';
import { useChosenAgentPanel } from './useChosenAgentPanel';

/** Beside the list of agents: the chosen one, or the form for a new one. */
export function AgentsView() {
  useChosenAgentPanel();
  useFreshAgents();
  const selected = useAgentsStore((state) => state.selectedAgentSlug);
  const agent = useAgentsStore(({ agents }) => agents.find(({ slug }) => slug === selected));
  const isKnown = useAgentsStore((state) => state.agentsLoaded);
  const startNewAgent = useAgentsStore((state) => state.startNewAgent);

  if (selected === 'new') return <NewAgentForm />;
  if (!selected) {
    return (
      <div data-app-guidance="agent-settings" className="flex min-w-0 flex-1">
        <EmptyState
          isPage
          Icon={Bot}
          title="Agents"
          text="Select an agent or create a new one."
          action={
            <Button variant="secondary" size="sm" onClick={() => startNewAgent()}>
              New Agent
            </Button>
          }
        />
      </div>
    );
  }
  if (!agent)
    return isKnown && <EmptyState isPage title="Agent not found" text="It may have been deleted on another device." />;
  // Nothing that one agent's page holds comes along to the next.
  return agent.external_runtime ? (
    <ExternalAgentProfile key={agentKey(agent)} agent={agent} />
  ) : (
    <AgentEditor key={agentKey(agent)} agent={agent} />
  );
}

/** Agents are changed on other devices too: whoever comes back to the window sees them as they are. */
function useFreshAgents(): void {
  useEffect(() => {
    const { loadAgents } = useAgentsStore.getState();
    void loadAgents(true);
    return onReturn(() => void loadAgents(true));
  }, []);
}
