export { disconnectAccount } from './account-disconnect';
export { runAuthenticatedDesktopBootstrap } from './agent-bootstrap';
export { handleAuthStateChange } from './auth-reactions';
export { registerCurrentDesktopDevice } from './device-registration';
export {
  ensureAuthenticatedDesktopBootstrap,
  ensureStartupAuthenticatedBootstrap,
  startPostAuthDesktopSetup,
} from './startup';
