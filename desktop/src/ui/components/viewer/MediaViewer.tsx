/*
 * Plays a base64 file from a data address, in a video element if its MIME type says so and
 * otherwise, even without a type, in an audio element. A notice replaces the player when there is
 * no source or playing it failed.
 */
import { useState } from 'react';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { useDataUrl } from './file-data';
import { ViewerNotice } from './ViewerNotice';

/** Sound and film. */
export function MediaViewer({ tab }: { tab: AdHocFileTab }) {
  const { encoding, mimeType, title, path } = tab;
  // The same file may be whole when it is read again.
  const [failedSource, setFailedSource] = useState<string | null>(null);
  const data = useDataUrl(tab, 'audio/mpeg');
  const source = encoding === 'base64' ? data : null;
  const isVideo = mimeType?.startsWith('video/');
  const player = {
    src: source ?? undefined,
    controls: true,
    'aria-label': title,
    // Keeps the source that failed instead of a flag, so a different source gets a player again
    // without any reset.
    onError: () => setFailedSource(source),
  };
  if (!source || source === failedSource) {
    return <ViewerNotice title={`Failed to load ${isVideo ? 'video' : 'audio'}`} detail={path} />;
  }
  return (
    <div className="flex size-full flex-col items-center justify-center gap-3 p-4">
      {isVideo ? (
        <video {...player} className="max-h-full max-w-full rounded-md bg-black" />
      ) : (
        <>
          <p className="max-w-full truncate font-mono text-sm text-ink-700" title={path}>
            {title}
          </p>
          <audio {...player} className="w-full max-w-md" />
        </>
      )}
    </div>
  );
}
