import { useEffect } from 'react';
import { useAgentsStore } from '../../store/useAgentsStore';
import { usePanelStore } from '../../store/usePanelStore';

/**
 * The panel's files and runs begin anew with each agent that is chosen. They stay when the list of agents is only
 * folded away and back.
 */
export function useChosenAgentPanel(): void {
  const selectedAgentSlug = useAgentsStore((state) => state.selectedAgentSlug);

  useEffect(() => {
    const { clearAgentFiles, clearScheduleRuns, setScheduleRunsAgent } = usePanelStore.getState();
    clearAgentFiles();
    clearScheduleRuns();
    setScheduleRunsAgent(selectedAgentSlug === 'new' ? null : selectedAgentSlug);
  }, [selectedAgentSlug]);
}
