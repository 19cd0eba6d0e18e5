/** A loaded file in the form that a viewer takes, made once for each content. */
import { useMemo } from 'react';
import { decodeBase64, encodeBase64 } from '../../services/base64';
import type { AdHocFileTab } from '../../store/usePanelStore';

/** Nothing for text: such a file is not what its type says. */
export const useFileBytes = ({ content, encoding }: AdHocFileTab): Uint8Array<ArrayBuffer> | null =>
  useMemo(() => (content && encoding === 'base64' ? decodeBase64(content) : null), [content, encoding]);

/** An address that holds the whole file; nothing for an empty one. */
export function useDataUrl({ content, encoding, mimeType }: AdHocFileTab, defaultType: string): string | null {
  return useMemo(() => {
    if (!content) return null;
    const data = encoding === 'base64' ? content : encodeBase64(new TextEncoder().encode(content));
    return `data:${mimeType || defaultType};base64,${data}`;
  }, [content, encoding, mimeType, defaultType]);
}
