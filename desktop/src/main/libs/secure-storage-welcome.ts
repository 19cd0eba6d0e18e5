/**
 * On macOS the first stored session makes the system ask for access to its keychain. The page explains that first;
 * this remembers that it has.
 */
import { openSettingsFile } from '../../platform';

const KEY = 'secureStorageWelcomeSeen';
const settings = () => openSettingsFile('startup-ui');

export const isSecureStorageWelcomeSeen = (): boolean => process.platform !== 'darwin' || settings().get(KEY) === true;

export function markSecureStorageWelcomeSeen(): void {
  if (settings().get(KEY) !== true) settings().set(KEY, true);
}
