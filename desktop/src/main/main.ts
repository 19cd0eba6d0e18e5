/** Start-up, step by step. Each step is a call into the module that does it. */
import { app } from '../platform';
import type { Undo } from '../platform/types';
import { reportHandled } from '../shared/report-handled';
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
import { ensureBackgroundBridge, setBackgroundBridgeIssueListener } from './libs/background-bridge';
import { bringWindowForward } from './libs/bring-window-forward';
import { installTextContextMenu, registerA2AMessageContextMenu } from './libs/context-menu';
import { installWindowDiagnostics } from './libs/diagnostics';
import { findDeepLink, keepStartLink, maybeProcessPendingDeepLink, receiveDeepLink } from './libs/kavu-links';
import { initializeMachineIdentity } from './libs/machine-identity-startup';
import { registerKavuProtocol } from './libs/protocol-registration';
import { cleanupOrphanedWeChatBridges, setMainWindow as setWeChatWindow } from './libs/wechat-bridge-spawner';
import { cleanupOrphanedBridges, setMainWindow as setWhatsAppWindow } from './libs/whatsapp-bridge-spawner';
import { cleanupOrphanedProcesses, setUserRootRuntimeOwner } from './libs/workspace-spawner';
import { startLocalBrokerInBackground } from './local-broker-start';
import { pushToMainWindow } from './main-window';
import { ignoreBrokenPipes } from './process-streams';
import { installQuitHandler, isQuitting } from './quit';
import { registerRequestChannels } from './request-channels';
import { failStart } from './start-failure';
import { isDev } from './util';
import { followResumeAndFocus } from './wake';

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
  setUserRootRuntimeOwner(ensureBackgroundBridge);
  setBackgroundBridgeIssueListener((issue) => pushToMainWindow('bridge:issue', issue));
  setBeforeAuthIdentityChange(disconnectAccount);
  if (app.isPackaged) void installCommandLineTools();
  removeAuthListener = onAuthStateChange(handleAuthStateChange);
  await reapOrphans();
  if (!isQuitting()) openMainWindow();
}

/** What a run that was killed left behind. */
async function reapOrphans(): Promise<void> {
  try {
    await cleanupOrphanedProcesses();
    cleanupOrphanedBridges();
    cleanupOrphanedWeChatBridges();
  } catch (error) {
    reportHandled(error, 'desktop/src/main/main:1');
    console.error('[startup] Failed to clean up after the last run:', error);
  }
}

/** Never waits: the page begins to load in the middle of this, and must find every channel when it calls. */
function openMainWindow(): void {
  keepStartLink(app.argv);
  applyContentSecurityPolicy();
  serveHtmlPreview();
  followResumeAndFocus();
  void ensureStartupAuthenticatedBootstrap('ready');
  const window = createMainWindow();
  setWhatsAppWindow(window);
  setWeChatWindow(window);
  installWindowDiagnostics(window.page);
  installTextContextMenu(window);
  initAutoUpdater({ enabled: !isDev });
  startLocalBrokerInBackground();
  void loadPage(window);
  window.page.onFinishedLoading(maybeProcessPendingDeepLink);
  receiveClientEvents();
  registerRequestChannels();
  if (isDev && process.env.ENABLE_DEBUG_SERVER !== 'false') {
    inBackground(startDebugServer(), '[debug] Control server did not start:', 'warn');
  }
}
