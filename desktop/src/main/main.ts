/** Start-up, step by step. Each step is a call into the module that does it. */
import { app } from '../platform';
import type { Undo } from '../platform/types';
import { receiveClientEvents } from './client-event-receiver';
import { installCommandLineTools } from './command-line-tools';
import { applyContentSecurityPolicy } from './content-security-policy';
import { createMainWindow, loadPage } from './create-main-window';
import { startDebugServer } from './debug-server';
import { readDevelopmentEnvironment } from './development-environment';
import { serveHtmlPreview } from './html-preview';
import { onAuthStateChange, setBeforeAuthIdentityChange } from './libs/auth';
import {
  disconnectAccount,
  ensureStartupAuthenticatedBootstrap,
  handleAuthStateChange,
} from './libs/authenticated-bootstrap';
import { initAutoUpdater } from './libs/auto-updater';
import { inBackground } from './libs/background';
import { bringWindowForward } from './libs/bring-window-forward';
import { installTextContextMenu, registerA2AMessageContextMenu } from './libs/context-menu';
import { installWindowDiagnostics } from './libs/diagnostics';
import { findDeepLink, keepStartLink, maybeProcessPendingDeepLink, receiveDeepLink } from './libs/kavu-links';
import { initializeMachineIdentity } from './libs/machine-identity-startup';
import { registerKavuProtocol } from './libs/protocol-registration';
import { installUserServices, prepareUserWork } from './libs/user-work';
import { ignoreBrokenPipes } from './process-streams';
import { installQuitHandler, isQuitting } from './quit';
import { registerRequestChannels } from './request-channels';
import { followResumeAndFocus } from './resume-and-focus';
import { isDev } from './run-mode';
import { failStart } from './start-failure';
import { USER_SERVICES } from './user-services';

let removeAuthListener: Undo | null = null;

/** Everything up to waiting for the desktop. Links and second starts are taken in from here on. */
export function startMain(): void {
  ignoreBrokenPipes();
  readDevelopmentEnvironment();
  registerKavuProtocol();
  app.onOpenUrl(receiveDeepLink);
  app.onSecondInstance(openForSecondStart);
  app.setName('Kavu');
  installQuitHandler(() => {
    removeAuthListener?.();
    removeAuthListener = null;
  });
  void app.whenReady().then(openApplication).catch(failStart);
}

function openForSecondStart(argv: string[]): void {
  const link = findDeepLink(argv);
  if (link) receiveDeepLink(link);
  // Whoever pays in the browser is not torn away from it.
  if (!link?.startsWith('kavu://billing-return')) bringWindowForward();
}

async function openApplication(): Promise<void> {
  if (!(await initializeMachineIdentity())) return;
  registerA2AMessageContextMenu();
  setBeforeAuthIdentityChange(disconnectAccount);
  if (app.isPackaged) void installCommandLineTools();
  removeAuthListener = onAuthStateChange(handleAuthStateChange);
  installUserServices(USER_SERVICES);
  await prepareUserWork();
  if (!isQuitting()) openMainWindow();
}

/** Never waits: the page begins to load in the middle of this, and must find every channel when it calls. */
function openMainWindow(): void {
  keepStartLink(app.argv);
  applyContentSecurityPolicy();
  serveHtmlPreview();
  followResumeAndFocus();
  void ensureStartupAuthenticatedBootstrap('ready');
  const window = createMainWindow();
  installWindowDiagnostics(window.page);
  installTextContextMenu(window);
  initAutoUpdater({ enabled: !isDev });
  void loadPage(window);
  window.page.onFinishedLoading(maybeProcessPendingDeepLink);
  receiveClientEvents();
  registerRequestChannels();
  if (isDev && process.env.ENABLE_DEBUG_SERVER !== 'false') {
    inBackground(startDebugServer(), '[debug] Control server did not start:', 'warn');
  }
}
