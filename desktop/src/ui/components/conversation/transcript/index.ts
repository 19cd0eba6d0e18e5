export type * from './events';
export * from './local-agent-labels';
export {
  normalizeAssistantMessage,
  normalizeMessage,
  normalizeResultMessage,
  normalizeSystemMessage,
  normalizeToolResultMessage,
  toolResultText,
} from './normalize-message';
export {
  cleanTranscriptUserText,
  isSkillPrompt,
  isTranscriptNoise,
  stripTranscriptTags,
  TRANSCRIPT_SYSTEM_TAGS,
} from './user-text';
