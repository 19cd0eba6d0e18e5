export { parseSSELine } from '../event-stream';
export * from './handlers';
export * from './pending-permissions';
export * from './read';
export * from './start-chat-stream';
export * from './subscribe';
