export { parseSSELine } from '../event-stream';
export * from './pending-permissions';
export * from './read';
export * from './subscribe';
