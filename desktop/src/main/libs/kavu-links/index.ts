export {
  findDeepLink,
  handleDeepLink,
  keepStartLink,
  maybeProcessPendingDeepLink,
  publishBillingReturn,
  receiveDeepLink,
} from './routing';
export {
  clearPendingSessionOpen,
  getPendingSessionOpen,
  publishSessionOpen,
  resolveSessionLink,
} from './session-open';
