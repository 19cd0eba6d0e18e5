import { useReading } from '../../lib/useReading';
import { desktopBridge } from '../../services/desktop-bridge';

const NONE: string[] = [];

const readFolders = async () => (await desktopBridge()?.getRecentCwds?.()) ?? [];

/** The folders of this computer in which the user worked last; nothing until they are known. */
export function useRecentFolders(): string[] | null {
  const { value, isLoading } = useReading(readFolders);
  return value ?? (isLoading ? null : NONE);
}
