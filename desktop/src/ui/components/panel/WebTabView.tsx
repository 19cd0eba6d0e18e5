/*
 * Shows a web page in a sandboxed frame under a bar with its address. The state starts as loading,
 * or as refused for an address that can't be framed, and then follows the frame's load event and
 * failure messages posted from it. After a failure an explanation replaces the frame, with a
 * button for the external browser if the address is a web one. PanelTabContent keys the view by
 * address, so a new address starts from the initial state.
 */
import { ExternalLink, Unplug } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { FRAME_FAILURE, type FrameFailure } from '../../../shared/frame-failure';
import type { PanelTab } from '../../../shared/types';
import { usePanelStore } from '../../store/usePanelStore';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { mergeClassNames } from '../shared/mergeClassNames';
import { SpinnerLine } from '../shared/Spinner';
import { Tooltip } from '../shared/Tooltip';

/** The page's policy lets no other frames in. */
const canBeFramed = (url: string): boolean => URL.parse(url)?.protocol === 'https:';

/** A web page that an agent shows. */
export function WebTabView({ tab: { label, url = '' } }: { tab: PanelTab }) {
  // The initial value is taken once per mount. An http address starts as refused and no frame is
  // made for it, yet it can still be opened in the browser.
  const [state, setState] = useState<'loading' | 'shown' | FrameFailure>(canBeFramed(url) ? 'loading' : 'refused');
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    const onMessage = ({ source, data }: MessageEvent) => {
      // Any window can post messages here, so only those whose source is this very frame count.
      // The check on source itself keeps a null source from matching a frame that has no window.
      const failure = source && source === frame.current?.contentWindow && data?.[FRAME_FAILURE];
      // Every failure other than "unreachable" is treated as a refusal. The state change removes
      // the frame, also when the page had already been shown.
      if (failure) setState(failure === 'unreachable' ? failure : 'refused');
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, []);
  // An agent may call anything a page; a path would open a file of this computer.
  const isWebPage = /^https?:$/.test(URL.parse(url)?.protocol ?? '');
  const openInBrowser = () => void usePanelStore.getState().openExternal(url);
  // The load handler moves only from loading to shown, so a load event that follows a failure
  // message can't cover it up. Until then the frame is mounted but invisible, since it has to be
  // in the page to load.
  return (
    <>
      <div className="flex shrink-0 items-center gap-1 border-b border-line py-1 pr-1.5 pl-3">
        <span className="min-w-0 flex-1 truncate font-mono text-sm text-ink-500" title={url}>
          {url}
        </span>
        {isWebPage && (
          <Tooltip text="Open in browser">
            <Button variant="panel-ghost" size="icon" aria-label="Open in browser" onClick={openInBrowser}>
              <ExternalLink size={14} aria-hidden="true" />
            </Button>
          </Tooltip>
        )}
      </div>
      {state === 'refused' || state === 'unreachable' ? (
        <EmptyState
          fill
          Icon={Unplug}
          title="Cannot embed this site"
          text={
            state === 'refused' ? 'This site refused to be displayed in a frame.' : 'This site could not be reached.'
          }
          action={
            isWebPage && (
              <Button variant="secondary" onClick={openInBrowser}>
                Open in browser
              </Button>
            )
          }
        />
      ) : (
        <div className="relative min-h-0 flex-1">
          {state === 'loading' && (
            <SpinnerLine text="Loading..." className="absolute inset-0 animate-late justify-center" />
          )}
          <iframe
            ref={frame}
            src={url}
            title={label}
            allow="accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture; fullscreen"
            sandbox="allow-scripts allow-same-origin allow-forms allow-popups allow-presentation"
            onLoad={() => setState((now) => (now === 'loading' ? 'shown' : now))}
            className={mergeClassNames('size-full scheme-light', state === 'shown' ? 'bg-white' : 'invisible')}
          />
        </div>
      )}
    </>
  );
}
