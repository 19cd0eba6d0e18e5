import { decodeLinkPart, parseKavuUrl } from './kavu-url';
import type { DocumentTaskLink } from './types';

/** A contract's task document as records name it: its title, its reference and the link that opens it. */
export interface CommerceTaskReference {
  title: string;
  ref: string;
  url: string;
}

/** Reads `kavu://contracts/<deal id>?taskRef=task://<task id>/version/<number>`. */
export function parseDocumentTaskLink(value: unknown): DocumentTaskLink | null {
  const url = parseKavuUrl(value);
  if (url?.host !== 'contracts' || url.username || url.password || url.hash) return null;
  const dealId = decodeLinkPart(url.pathname.slice(1));
  const taskRef = url.searchParams.get('taskRef');
  if (!dealId || !/^[\da-f-]{36}$/i.test(dealId)) return null;
  if (!taskRef || !/^task:\/\/[\da-f-]{36}\/version\/[1-9]\d*$/i.test(taskRef)) return null;
  return { dealId, taskRef };
}

/** The reference when its parts belong together. */
export function normalizeCommerceTaskReference(value: unknown): CommerceTaskReference | null {
  if (!value || typeof value !== 'object') return null;
  const { title, ref, url } = value as Record<string, unknown>;
  if (typeof title !== 'string' || !title.trim() || typeof url !== 'string') return null;
  const link = parseDocumentTaskLink(url);
  return link && link.taskRef === ref ? { title, ref, url } : null;
}
