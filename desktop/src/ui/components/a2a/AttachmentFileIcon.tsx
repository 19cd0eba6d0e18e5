/*
 * Picks the icon for an attachment, from its image or video check first and from its kind label
 * after that.
 */
import { File, FileArchive, FileImage, FileText, FileVideo, type LucideIcon } from 'lucide-react';
import type { A2AAttachment } from '../../../shared/a2a-records';
import { getAttachmentKindLabel, isImageAttachment, isVideoAttachment } from './attachments';

const ICONS: Partial<Record<string, LucideIcon>> = {
  PDF: FileText,
  Doc: FileText,
  Sheet: FileText,
  Slides: FileText,
  Archive: FileArchive,
};

export function AttachmentFileIcon({ attachment }: { attachment: A2AAttachment }) {
  // The label matters only when both checks fail; one that is not in `ICONS` gets the plain `File`
  // icon.
  const Icon = isImageAttachment(attachment)
    ? FileImage
    : isVideoAttachment(attachment)
      ? FileVideo
      : (ICONS[getAttachmentKindLabel(attachment)] ?? File);
  return <Icon size={16} strokeWidth={1.75} aria-hidden="true" />;
}
