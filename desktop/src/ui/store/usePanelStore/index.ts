/**
 * What the right panel shows beside a conversation: the agent's tabs, files and pages that the user opens, an agent's
 * folders and runs, alerts, the deal in view and the coding agents at work on this machine.
 */
import { create } from 'zustand';
import { notifyPerFrame } from '../notify-per-frame';
import { registerUserReset } from '../user-reset';
import { adHocTabs } from './ad-hoc-tabs';
import { agentFiles } from './agent-files';
import { agentTabs } from './agent-tabs';
import { fileEdits } from './file-edits';
import { initialPanelData } from './initial-data';
import { keepWriting } from './kept-writing';
import { localAgents } from './local-agents';
import { notifications } from './notifications';
import { scheduleRuns } from './schedule-runs';
import { DEAL_PROGRESS_TAB, type PanelAccess } from './slice';
import type { PanelState } from './types';

export const usePanelStore = create<PanelState>()(
  notifyPerFrame((set, get) => {
    const access: PanelAccess = { get, set };
    return {
      ...initialPanelData,
      ...agentTabs(access),
      ...adHocTabs(access),
      ...fileEdits(access),
      ...agentFiles(access),
      ...scheduleRuns(access),
      ...notifications(access),
      ...localAgents(access),

      closePanel: () => set({ isOpen: false }),
      togglePanel: () => set(({ isOpen }) => ({ isOpen: !isOpen })),
      setActiveTab: (activeTabId) =>
        set({ activeTabId, ...(activeTabId === DEAL_PROGRESS_TAB ? { dealProgressDealId: null } : {}) }),
      openDealProgress: ({ conversationId, dealId }) =>
        set({
          dealProgressConversationId: conversationId ?? null,
          dealProgressDealId: dealId ?? null,
          activeTabId: DEAL_PROGRESS_TAB,
          isOpen: true,
        }),
      handleCommerceDealUpdated: ({ dealId, conversationIds, threadIds }) =>
        set(({ dealProgressInvalidation: last }) => ({
          dealProgressInvalidation: { dealId, conversationIds, threadIds, revision: (last?.revision ?? 0) + 1 },
        })),
    };
  }),
);

keepWriting(usePanelStore);

registerUserReset(() => {
  const { clearPanelJson, clearAgentFiles, clearScheduleRuns } = usePanelStore.getState();
  clearPanelJson();
  clearAgentFiles();
  clearScheduleRuns();
  usePanelStore.setState(initialPanelData);
});

export { apiGet } from './agent-files';
export { fileKey } from './file-edits';
export { parsePermissionOptions, parseSessionModes } from './local-agents/parse';
export { localAgentEventKey, mergeLocalAgentEvents } from './local-agents/snapshot';
export { fetchScheduleRunsList } from './schedule-runs';
export type * from './types';
