/** The way to the signed-in user's session store and to the page's server events. */
export { broadcast } from './broadcast';
export {
  broadcastA2AConversationUpdated,
  broadcastConfirmedUserPromptFallback,
  broadcastLocalAgentEvent,
  broadcastPermissionDismissed,
  broadcastPermissionRequest,
  broadcastPermissionRequestDismissed,
  broadcastSessionCreated,
  broadcastSessionExecutionPhase,
  broadcastSessionList,
  broadcastSessionSnapshotIfNeeded,
  broadcastSessionStatus,
  broadcastSessionUnavailable,
  broadcastStreamMessage,
  broadcastToolProgress,
  broadcastUserMessagePending,
  broadcastUserMessagePendingCleared,
  broadcastUserPrompt,
} from './events';
export { broadcastSessionHistory } from './history';
export { broadcastHydratedPendingInterrupt } from './interrupts';
export { getSessionStore } from './store';
