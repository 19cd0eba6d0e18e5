/** Files that come with messages: where they lie, and what they are called and coloured by. */
import { type A2AAttachment, type A2AMessage, isA2AAttachment } from '../../../shared/a2a-records';
import { isText } from '../../../shared/values';
import { fileExtension } from '../../lib/format';
import { showHiddenCharacters } from '../../lib/hidden-characters';

/**
 * Metadata comes with the message and may hold anything. A missing or non-array value gives an
 * empty list, and entries that fail the check are dropped one by one while the others keep their
 * order.
 */
export function getMessageAttachments({ metadata }: A2AMessage): A2AAttachment[] {
  const attachments = metadata?.attachments;
  return Array.isArray(attachments) ? attachments.filter(isA2AAttachment) : [];
}

/**
 * An id that isn't text counts as no id, so callers need to handle just a string or undefined.
 */
export function getReplyToMessageId({ metadata }: A2AMessage): string | undefined {
  const id = metadata?.reply_to_message_id;
  return isText(id) ? id : undefined;
}

/**
 * Encoding turns a slash in the id into %2F, so 'a/b' stays one segment of the path. Without the
 * inline option no disposition is asked for.
 */
export const a2aAttachmentUrl = (id: string, { inline = false } = {}): string =>
  `/api/a2a/attachments/${encodeURIComponent(id)}${inline ? '?disposition=inline' : ''}`;

/**
 * The longest name shown whole, counted after hidden characters are made visible and runs of white
 * space are joined, since both steps change the length.
 */
const SHOWN_LENGTH = 64;
/**
 * The part kept from the end. A name of 100 characters becomes its first 40 (64 - 24), an ellipsis
 * and its last 24, which makes 65 in all.
 */
const ENDING_LENGTH = 24;

/** A name in which nothing is hidden and that never loses its ending, which tells what opening the file does. */
export function shownFileName({ filename }: A2AAttachment): string {
  const name = showHiddenCharacters(filename).replace(/\s+/g, ' ');
  return name.length <= SHOWN_LENGTH
    ? name
    : `${name.slice(0, SHOWN_LENGTH - ENDING_LENGTH)}…${name.slice(-ENDING_LENGTH)}`;
}

/**
 * True for SVG types as well, so whoever treats SVG differently has to ask isSvgAttachment first.
 */
export const isImageAttachment = ({ mime_type }: A2AAttachment): boolean => mime_type.startsWith('image/');
/** A larger picture is not shown before it is opened. */
const LARGEST_PREVIEW = 20 * 1024 * 1024;
/**
 * Looks at the size alone, with exactly 20 MiB still allowed; whether the file is a picture is a
 * separate question.
 */
export const hasPreview = ({ size_bytes }: A2AAttachment): boolean => size_bytes <= LARGEST_PREVIEW;

export const isVideoAttachment = ({ mime_type }: A2AAttachment): boolean => mime_type.startsWith('video/');
/**
 * Either sign is enough: a file sent as text/plain but named a.svg counts as SVG.
 */
export const isSvgAttachment = ({ mime_type, filename }: A2AAttachment): boolean =>
  mime_type.toLowerCase() === 'image/svg+xml' || fileExtension(filename) === 'svg';

/**
 * The keys are both the labels shown and part of the label type below. No ending stands in two
 * lists, so their order doesn't matter.
 */
const KIND_LABELS = {
  PDF: ['pdf'],
  Doc: ['doc', 'docx', 'txt', 'md', 'rtf'],
  Sheet: ['xls', 'xlsx', 'csv'],
  Slides: ['ppt', 'pptx', 'key'],
  Archive: ['zip', 'rar', '7z', 'tar', 'gz'],
};

export type AttachmentKindLabel = keyof typeof KIND_LABELS | 'SVG' | 'Image' | 'Video' | 'File';

/**
 * The type is asked before the ending, and the ending matters just for what is neither picture nor
 * video.
 */
export function getAttachmentKindLabel(attachment: A2AAttachment): AttachmentKindLabel {
  // Has to come before the image test, which 'image/svg+xml' would pass too.
  if (isSvgAttachment(attachment)) return 'SVG';
  if (isImageAttachment(attachment)) return 'Image';
  if (isVideoAttachment(attachment)) return 'Video';
  const extension = fileExtension(attachment.filename);
  const kind = Object.entries(KIND_LABELS).find(([, extensions]) => extensions.includes(extension));
  // Object.entries gives its keys back as plain strings, hence the cast. An ending in none of the
  // lists leads to 'File'.
  return (kind?.[0] as AttachmentKindLabel | undefined) ?? 'File';
}

const FAINT = 'bg-ink-900/5 text-soft';
const INFORMATION = 'bg-accent/9 text-accent';
/**
 * Labels without an entry, such as Doc and File, fall back to the faint tone.
 */
const TONES: Partial<Record<AttachmentKindLabel, string>> = {
  PDF: 'bg-error/9 text-error',
  Sheet: 'bg-success/9 text-success',
  Slides: 'bg-warning/9 text-warning',
  Archive: 'bg-ink-900/9 text-ink-700',
};

/** The classes of the tinted tile behind the icon. */
export function attachmentKindTone(attachment: A2AAttachment): string {
  // Decided by type before any label is looked up, so an SVG sent with an image type gets the
  // picture tone, while one known by its name alone goes on to the table.
  if (isImageAttachment(attachment)) return INFORMATION;
  if (isVideoAttachment(attachment)) return 'bg-brand/9 text-accent';
  return TONES[getAttachmentKindLabel(attachment)] ?? FAINT;
}
