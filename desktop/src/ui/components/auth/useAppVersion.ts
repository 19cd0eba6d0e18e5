import { useEffect, useState } from 'react';
import { version } from '../../../../../package.json';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';

/** The application's version; the page's own until the back end has named it. */
export function useAppVersion(): string {
  const [known, setKnown] = useState(version);

  useEffect(() => {
    let isMounted = true;
    desktopBridge()
      ?.getAppVersion?.()
      .then((answer) => isMounted && answer && setKnown(answer))
      .catch((error: unknown) => reportHandled(error, 'desktop/src/ui/components/auth/useAppVersion:1'));
    return () => {
      isMounted = false;
    };
  }, []);

  return known;
}
