/**
 * Pictures from other people in a form that can't hold up the page: a few lines of a drawing can ask for billions of
 * shapes, and a small file can unpack to gigabytes.
 */
import { createRoot } from 'react-dom/client';
import { keyedQueue } from '../../../shared/async';
import { reportHandled } from '../../../shared/report-handled';
import { decodeBase64, encodeBase64 } from '../../services/base64';
import { GuardedFrame } from './GuardedFrame';

/** Larger than what most cameras take; unpacked it takes 64 MB. */
const MOST_PIXELS = 16_000_000;
/** No camera takes as many. */
const ABSURD_PIXELS = 250_000_000;
/** The longer edge of what is drawn apart: enough for the whole window. */
const LARGEST_EDGE = 1600;
/** Such a picture is there in an instant, or never. */
const LIMIT_MS = 8000;

/** The picture itself where it is harmless, else what it looks like. Fails when it takes too long to draw. */
export async function harmlessPicture(picture: Blob, edge = LARGEST_EDGE): Promise<Blob> {
  if (/^image\/svg/i.test(picture.type)) {
    return picture.size <= PLAIN_LENGTH && isPlainDrawing(await picture.text()) ? picture : drawApart(picture, edge);
  }
  const url = URL.createObjectURL(picture);
  const pixels = await pixelsOf(url).finally(() => URL.revokeObjectURL(url));
  if (pixels > ABSURD_PIXELS) throw new Error('The picture is too large to show.');
  return pixels > MOST_PIXELS ? drawApart(picture, edge) : picture;
}

const PLAIN_LENGTH = 4096;
const PLAIN_SHAPES = new Set([
  ...['svg', 'g', 'defs', 'title', 'desc', 'linearGradient', 'radialGradient', 'stop'],
  ...['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon'],
]);

/** Few shapes, none of them repeated: drawn in an instant. Most pictures that people are given are of that kind. */
const isPlainDrawing = (svg: string): boolean =>
  svg.length <= PLAIN_LENGTH &&
  !/<[!?]|style|filter|dash|[^-]opacity/i.test(svg) &&
  Array.from(svg.matchAll(/<([^\s/>]+)/g), ([, name]) => name!).every((name) => PLAIN_SHAPES.has(name));

/** What a data address holds. Browsers take a stray "%" in it for itself. */
function readAddress(address: string): { type: string; data: string | Uint8Array<ArrayBuffer> } | null {
  const [, type = '', base64, content = ''] = /^data:([^,]*?)(;base64)?,(.*)$/is.exec(address) ?? [];
  if (!content) return null;
  try {
    const data = base64 ? decodeBase64(content) : content.replace(/(?:%[\da-f]{2})+/gi, decodeURIComponent);
    return { type, data };
  } catch (error) {
    reportHandled(error);
    return null;
  }
}

export function pictureInAddress(address: string): Blob | null {
  const picture = readAddress(address);
  return picture && new Blob([picture.data], { type: picture.type });
}

/** Whether the address can be shown as it is, and at once. */
export function isPlainAddress(address: string): boolean {
  if (!/^data:image\/svg/i.test(address) || address.length > 2 * PLAIN_LENGTH) return false;
  const data = readAddress(address)?.data ?? '<?';
  return isPlainDrawing(typeof data === 'string' ? data : new TextDecoder().decode(data));
}

/** The picture isn't unpacked for this. Nothing where it is none: then it isn't drawn either. */
function pixelsOf(address: string): Promise<number> {
  const image = new Image();
  return new Promise((resolve) => {
    image.onload = () => resolve(image.naturalWidth * image.naturalHeight);
    image.onerror = () => resolve(0);
    image.src = address;
  });
}

export const isLargePicture = async (address: string): Promise<boolean> => (await pixelsOf(address)) > MOST_PIXELS;

const PAGE = `<!doctype html>
<script>
  const image = new Image();
  const tell = (message) => parent.postMessage(message, '*');
  image.onerror = () => tell({ failed: '' });
  image.onload = () => {
    const { naturalWidth: width, naturalHeight: height } = image;
    const scale = edge / Math.max(width, height);
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(width * scale));
    canvas.height = Math.max(1, Math.round(height * scale));
    // The graphics process, which all windows share, has no part in it.
    const context = canvas.getContext('2d', { willReadFrequently: true });
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    tell({ shown: true, drawn: canvas.toDataURL('image/webp', 0.9) });
  };
</script>`;

/** They share a process, so one that never ends would hold up the others. */
const oneByOne = keyedQueue<'drawing'>();

const drawApart = (picture: Blob, edge: number): Promise<Blob> =>
  oneByOne('drawing', async () => {
    const content = encodeBase64(new Uint8Array(await picture.arrayBuffer()));
    const source = JSON.stringify(`data:${picture.type};base64,${content}`).replaceAll('<', '\\u003c');
    const place = document.createElement('div');
    place.inert = true;
    document.body.append(place);
    const root = createRoot(place);
    return new Promise<Blob>((resolve, reject) => {
      root.render(
        <GuardedFrame
          title=""
          html={`<script>const edge = ${edge}</script>${PAGE}<script>image.src = ${source}</script>`}
          limitMs={LIMIT_MS}
          onMessage={({ drawn }) => {
            const result = pictureInAddress(String(drawn));
            if (result) resolve(result);
            else reject(new Error('The picture has no size.'));
          }}
          onFailed={(reason) => reject(new Error(reason || 'The picture could not be drawn.'))}
          // Only what has a place in the window is drawn.
          className="pointer-events-none fixed top-0 left-0 size-px opacity-0"
        />,
      );
    }).finally(() => {
      root.unmount();
      place.remove();
    });
  });
