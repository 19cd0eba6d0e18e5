/** The way to the signed-in user's session store and to the page's server events. */
export { broadcast } from './broadcast';
export {
  broadcastA2AConversationUpdated,
  broadcastConfirmedUserPromptFallback,
  broadcastLocalAgentEvent,
  broadcastPermissionRequest,
  broadcastPermissionRequestDismissed,
  broadcastSessionCreated,
  broadcastSessionExecutionPhase,
  broadcastSessionList,
  broadcastSessionStatus,
  broadcastSessionUnavailable,
  broadcastStreamMessage,
  broadcastToolProgress,
  broadcastUserMessagePending,
  broadcastUserMessagePendingCleared,
  broadcastUserPrompt,
} from './events';
export { broadcastHydratedPendingInterrupt, dismissQuestions, settleQuestion } from './questions';
export { report } from './status';
export { getSessionStore } from './store';
export { maybeBroadcastPendingInterrupts } from './waiting-questions';
