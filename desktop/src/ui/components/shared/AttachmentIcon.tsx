/*
 * Picks a small decorative icon for a file by the extension of its name, and hides it from
 * assistive technology.
 */
import { File, FileArchive, FileImage, FileSpreadsheet, type LucideIcon, Presentation } from 'lucide-react';
import { fileExtension } from '../../lib/format';

const kinds: [LucideIcon, string[]][] = [
  [FileImage, ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg']],
  [FileSpreadsheet, ['xls', 'xlsx', 'csv']],
  [Presentation, ['ppt', 'pptx', 'key']],
  [FileArchive, ['zip', 'rar', '7z', 'tar', 'gz']],
];

export function AttachmentIcon({ name }: { name: string }) {
  const extension = fileExtension(name);
  // The first group that holds the extension wins; one found in no group, such as 'pdf', gets the
  // plain file icon.
  const Icon = kinds.find(([, extensions]) => extensions.includes(extension))?.[0] ?? File;
  return <Icon size={14} className="shrink-0" aria-hidden="true" />;
}
