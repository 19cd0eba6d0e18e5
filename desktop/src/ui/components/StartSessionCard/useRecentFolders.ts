import { useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';

/** The folders of this computer in which the user worked last; nothing until they are known. */
export function useRecentFolders(): string[] | null {
  const [folders, setFolders] = useState<string[] | null>(null);
  useEffect(() => {
    let isShown = true;
    const ask = async () => (await desktopBridge()?.getRecentCwds?.()) ?? [];
    ask()
      .catch((error: unknown) => {
        reportHandled(error, 'desktop/src/ui/components/StartSessionCard:1');
        console.error('Failed to load recent folders:', error);
        return [];
      })
      .then((recent) => isShown && setFolders(recent));
    return () => {
      isShown = false;
    };
  }, []);
  return folders;
}
