export type * from './events';
export {
  normalizeAssistantMessage,
  normalizeMessage,
  normalizeResultMessage,
  normalizeSystemMessage,
  normalizeToolResultMessage,
  toolResultText,
} from './normalize-message';
