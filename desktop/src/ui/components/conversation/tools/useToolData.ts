import { own } from '../../../../shared/values';
import { useAppStore } from '../../../store/useAppStore';
import type { ToolDataEntry } from '../../../store/useAppStore/types';

/** What the open session knows of a tool call beside the call itself. */
export const useToolData = (toolUseId: string | undefined): ToolDataEntry | undefined =>
  useAppStore(({ sessions, activeSessionId }) =>
    activeSessionId && toolUseId ? own(sessions[activeSessionId]?.toolData, toolUseId) : undefined,
  );
