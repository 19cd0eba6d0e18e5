import { app } from '../../platform';
import { reportHandled } from '../../shared/report-handled';

/** Makes this application the one that opens `kavu://` links. macOS learns that from the package alone. */
export function registerKavuProtocol(platform: string = process.platform): void {
  if (platform === 'darwin' && !app.isPackaged) return;
  try {
    // What a link starts must find the same service as this process.
    const { CORVESSA_BACKEND_URL } = process.env;
    if (!app.registerUrlScheme('kavu', CORVESSA_BACKEND_URL ? { CORVESSA_BACKEND_URL } : {}))
      console.warn('[deep-link] The system has no place to register application links');
  } catch (error) {
    reportHandled(error);
    console.warn('[deep-link] Application links could not be registered');
  }
}
