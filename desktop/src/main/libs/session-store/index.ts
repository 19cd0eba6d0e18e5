export { normalizePermissionMode, VALID_PERMISSION_MODES } from '../valid-permission-mode';
export * from './live-session';
export { MAX_CACHED_MESSAGES_PER_SESSION } from './message-table';
export { normalizeAgentSlug, SessionStore } from './store';
export * from './work';
