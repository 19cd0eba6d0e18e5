import { deleteUserContent, type PackageKind } from '../../services/extensions';
import { RowDeleteButton } from './RowDeleteButton';

interface DeleteContentButtonProps {
  kind: PackageKind;
  name: string;
  /** Where the user's own folder is. */
  workspaceId?: string;
  onDeleted?: () => void;
}

/** For what the user has put into their own folder by other means. */
export const DeleteContentButton = ({ kind, name, workspaceId, onDeleted }: DeleteContentButtonProps) => (
  <RowDeleteButton name={name} remove={() => deleteUserContent(kind, name, workspaceId)} onRemoved={onDeleted} />
);
