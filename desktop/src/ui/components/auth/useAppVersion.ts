import { version } from '../../../../../package.json';
import { useReading } from '../../lib/useReading';
import { desktopBridge } from '../../services/desktop-bridge';

const askBackEnd = async () => desktopBridge()?.getAppVersion?.();

/** The application's version; the page's own until the back end has named it. */
export const useAppVersion = (): string => useReading(askBackEnd).value || version;
