import type { PartlyRead } from '../../shared/types';

/** What is missing now but was known before stays in view, beside why it could not be read again. */
export const withKnown = <Content extends PartlyRead>(held: Content | null | undefined, next: Content): Content =>
  held && next.unread !== undefined ? { ...held, unread: next.unread } : next;
