/*
 * Gives an element the URL under which it can show an attachment. With the desktop bridge the
 * preview is loaded through the shared previewUrls, held for as long as the effect lives, and kept
 * in state with its key; without the bridge the plain address is returned. A failed load is
 * reported, and the caller hears of it only if the effect is still current.
 */
import { useEffectEvent, useLayoutEffect, useState } from 'react';
import type { A2AAttachment } from '../../../shared/a2a-records';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';
import { a2aAttachmentUrl } from './attachments';
import { previewKey, previewUrls } from './preview-urls';

/** What an element can show of an attachment; nothing while it is on its way, and when it can't be had. */
export function useAttachmentPreviewSrc(
  { id }: A2AAttachment,
  enabled = true,
  variant: 'original' | 'thumbnail' = 'original',
  onFailure?: () => void,
): string | null {
  const uri = a2aAttachmentUrl(id, { inline: true });
  const key = previewKey({ uri, variant });
  const [loaded, setLoaded] = useState<{ key: string; url: string } | null>(null);

  // Calls the newest onFailure without making it a dependency, so a new callback on each render
  // doesn't start the load again.
  const fail = useEffectEvent(() => onFailure?.());

  useLayoutEffect(() => {
    const fetch = desktopBridge()?.getAttachmentPreview;
    if (!enabled || !fetch) return;
    let isCurrent = true;
    const release = previewUrls.hold(key);
    previewUrls.load({ uri, variant }, fetch).then(
      (url) => isCurrent && setLoaded({ key, url }),
      (error: unknown) => {
        reportHandled(error);
        console.error('Failed to load A2A attachment preview', error);
        if (isCurrent) fail();
      },
    );
    return () => {
      isCurrent = false;
      release();
    };
  }, [key, uri, enabled, variant]);

  if (!enabled) return null;
  // The key is compared because state outlives a change of attachment: the URL of the former one
  // must not be shown for the new one.
  if (loaded?.key === key) return loaded.url;
  return previewUrls.cached(key) ?? (desktopBridge()?.getAttachmentPreview ? null : uri);
}
