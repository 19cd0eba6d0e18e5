/*
 * Ties one installed item to the shared row delete button, which gets its name to show and a call
 * that uninstalls by id.
 */
import { type InstalledItem, uninstallPackage } from '../../services/extensions';
import { RowDeleteButton } from './RowDeleteButton';

interface UninstallButtonProps {
  item: InstalledItem;
  onUninstalled?: () => void;
}

/** For what was installed through the service. */
export const UninstallButton = ({ item, onUninstalled }: UninstallButtonProps) => (
  <RowDeleteButton name={item.name} remove={() => uninstallPackage(item.id)} onRemoved={onUninstalled} />
);
