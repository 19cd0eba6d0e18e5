import { useLayoutEffect, useRef, useState } from 'react';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { ScrollRegion } from '../shared/ScrollRegion';
import { CentredSpinner } from './CentredSpinner';
import { FileImage } from './FileImage';
import { useDataUrl } from './file-data';
import { ViewerNotice } from './ViewerNotice';
import { ToolbarButton, ViewerToolbar, ZoomButtons } from './ViewerToolbar';

const STEP = 1.25;

/** A picture, fitted into the view and enlarged from there. As an image it can run nothing, whatever it holds. */
export function ImageViewer({ tab }: { tab: AdHocFileTab }) {
  const { title, path } = tab;
  const [zoom, setZoom] = useState(1);
  // The same file may be whole when it is read again.
  const [failed, setFailed] = useState({ source: '', reason: '' });
  const view = useRef<HTMLElement>(null);
  const source = useDataUrl(tab, tab.encoding === 'base64' ? 'image/png' : 'image/svg+xml');
  useCentreKept(view, zoom);
  if (!source || source === failed.source) {
    return <ViewerNotice title="Failed to load image" detail={failed.reason || path} />;
  }

  // The box grows with the picture, so that every part of it can be reached by scrolling.
  const room = Math.max(1, zoom);
  const limit = `${100 / room}%`;
  return (
    <div className="flex size-full flex-col">
      <ViewerToolbar>
        <ZoomButtons
          zoom={zoom}
          onOut={() => setZoom(Math.max(0.1, zoom / STEP))}
          onIn={() => setZoom(Math.min(5, zoom * STEP))}
        />
        <ToolbarButton onClick={() => setZoom(1)} title="Reset zoom">
          Reset
        </ToolbarButton>
      </ViewerToolbar>
      <ScrollRegion ref={view} label={title} className="min-h-0 flex-1">
        <div className="flex items-center justify-center" style={{ width: `${room * 100}%`, height: `${room * 100}%` }}>
          <FileImage
            source={source}
            alt={title}
            waiting={<CentredSpinner />}
            onFailed={(reason) => setFailed({ source, reason })}
            maxWidth={limit}
            maxHeight={limit}
            scale={zoom}
          />
        </div>
      </ScrollRegion>
    </div>
  );
}

/** What was in the middle of the view stays there when the zoom changes. */
function useCentreKept(view: React.RefObject<HTMLElement | null>, zoom: number): void {
  const centre = useRef({ x: 0.5, y: 0.5 });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the zoom's change is what moves the content
  useLayoutEffect(() => {
    const element = view.current;
    if (!element) return;
    const { x, y } = centre.current;
    element.scrollLeft = x * element.scrollWidth - element.clientWidth / 2;
    element.scrollTop = y * element.scrollHeight - element.clientHeight / 2;
    const remember = () => {
      centre.current = {
        x: (element.scrollLeft + element.clientWidth / 2) / element.scrollWidth,
        y: (element.scrollTop + element.clientHeight / 2) / element.scrollHeight,
      };
    };
    element.addEventListener('scroll', remember);
    return () => element.removeEventListener('scroll', remember);
  }, [zoom]);
}
