/*
 * Shows only a notice in place of the editor, but still runs useChosenAgentPanel.
 */
import { ComingLater } from '../layout/ComingLater';
import { useChosenAgentPanel } from './useChosenAgentPanel';

/** Beside the list of agents. */
export function AgentsPage() {
  useChosenAgentPanel();
  return <ComingLater title="Agents" text="Editing agents is not here yet." />;
}
