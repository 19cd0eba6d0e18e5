export { disconnectAccount } from './account-disconnect';
export { runAuthenticatedDesktopBootstrap } from './agent-bootstrap';
export { handleAuthStateChange, restartAuthDependentStreams } from './auth-reactions';
export { registerCurrentDesktopDevice } from './device-registration';
export {
  ensureAuthenticatedDesktopBootstrap,
  ensureStartupAuthenticatedBootstrap,
  startAuthenticatedDesktopBackgroundWork,
  startDesktopControl,
  startPostAuthDesktopSetup,
} from './startup';
