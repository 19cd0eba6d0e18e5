/*
 * Names a content block by its type, with a detail where there is one; text and unknown types give
 * undefined, so the caller adds no label.
 */
import { asRecord, textMember } from '../values';

/** What stands in the transcript for content that can't be shown there. */
export function contentBlockLabel(block: unknown): { label: string; detail?: string } | undefined {
  const record = asRecord(block);
  switch (record?.type) {
    case 'image':
      return { label: 'Image content' };
    case 'audio':
      return { label: 'Audio content' };
    case 'resource': {
      const resource = asRecord(record.resource);
      return { label: `Resource: ${textMember(resource, 'uri') ?? 'resource'}`, detail: textMember(resource, 'text') };
    }
    case 'resource_link': {
      const title = textMember(record, 'title');
      const uri = textMember(record, 'uri');
      // Without a title the uri moves up to be the label, and isn't repeated as detail.
      return title ? { label: title, detail: uri } : { label: uri ?? 'Resource link' };
    }
    default:
      return undefined;
  }
}
