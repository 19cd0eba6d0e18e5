export { bodyText } from './body-text';
export * from './chat';
export { dropOldConnections, isConnectedFrom, patientFetch } from './connections';
export * from './conversations';
export { mayPassLater, RequestFailedError, repeatRead } from './repeated-reads';
export {
  authorize,
  type BackendRequestOptions,
  type BackgroundOption,
  backendCall,
  backendFetch,
  backendJson,
  backendRequest,
  backendStream,
  backendUrl,
  deviceHeaders,
  type FailureOptions,
  failureOf,
  type HeaderRecord,
  pathSegment,
  REPLY_MS,
  renewSessionAfter,
  sendRenewed,
  streamHeaders,
  ThreadUnavailableError,
  threadSegment,
  throwThreadScopedResponseError,
  withBackgroundHeaders,
} from './request';
export * from './terminals';
export * from './types';
export * from './user-config';
export * from './workspaces';
