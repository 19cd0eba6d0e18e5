/*
 * Answers the page's requests about the application and the computer, keeps drafts, and takes in
 * diagnostics and analytics. Most channels go through the shared register function, whose handlers
 * never see the sender. The two analytics channels are registered directly, because sending and
 * cancelling need the id of the page that asked.
 */
import { app } from '../../platform';
import { readUiDiagnostic } from '../../shared/diagnostic-error';
import { registerBridgeHandler } from '../bridge-handler';
import { BACKEND_URL } from '../config';
import { getClientId } from '../libs/client-identity';
import { reportDiagnostic } from '../libs/diagnostics';
import { keepDraft, readDrafts } from '../libs/draft-store';
import { getBundledKavuCliPath } from '../libs/kavu-cli';
import { createProductAnalyticsTransport } from '../libs/product-analytics-telemetry-transport';
import { getHomePath, getMachineId, getMachineName } from '../libs/system-info';
import { register } from './register';

export function registerApplicationChannels(): void {
  register({
    'config:getBackendUrl': () => BACKEND_URL,
    'config:getAppVersion': () => app.version,
    'config:getClientId': getClientId,
    'config:getBundledCliPath': getBundledKavuCliPath,
    'system:getMachineId': getMachineId,
    'system:getMachineName': getMachineName,
    'system:getHomePath': getHomePath,
    'drafts:read': readDrafts,
    'drafts:keep': keepDraft,
    'diagnostics:report': (report) => {
      // The report is first read into a known form; one that yields nothing is dropped, and the
      // page gets no error.
      const read = readUiDiagnostic(report);
      if (read) reportDiagnostic(read.event, read.details);
    },
  });
  // Request ids are each page's own.
  const analytics = createProductAnalyticsTransport(BACKEND_URL);
  registerBridgeHandler('analytics:send', (sender, request) => analytics.send(sender.pageId, request));
  registerBridgeHandler('analytics:cancel', (sender, requestId) => analytics.cancel(sender.pageId, requestId));
}
