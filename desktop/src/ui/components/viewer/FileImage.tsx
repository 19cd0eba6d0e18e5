import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { GuardedFrame } from './GuardedFrame';
import { isLargePicture } from './harmless-picture';

/** Its size is told before it is drawn, and that it has been drawn when the frame can answer again after that. */
const PAGE = `<!doctype html>
<style>
  html, body { height: 100%; margin: 0; overflow: hidden }
  img { display: block; width: 100%; height: 100%; object-fit: contain }
</style>
<img alt="">
<script>
  const image = document.querySelector('img');
  const tell = (message) => parent.postMessage(message, '*');
  image.onerror = () => tell({ failed: '' });
  image.onload = () => {
    tell({ width: image.naturalWidth, height: image.naturalHeight });
    setTimeout(() => tell({ shown: true }), 500);
  };
</script>`;

const isVectorImage = (dataUrl: string): boolean => /^data:image\/svg/i.test(dataUrl);

interface FileImageProps extends Pick<ComponentProps<'img'>, 'title' | 'width' | 'height'> {
  /** A data address. */
  source: string;
  alt: string;
  onFailed: (reason: string) => void;
  /** Stands there until its size is known. */
  waiting?: ReactNode;
  maxWidth?: string;
  maxHeight?: string;
  scale?: number;
}

/**
 * The picture that a file holds. A drawing is made of instructions, and a few lines of them can ask for billions of shapes;
 * a small file can unpack to gigabytes: both are drawn apart.
 */
export function FileImage(props: FileImageProps) {
  const { source, alt, onFailed, waiting, maxWidth, maxHeight, scale, ...rest } = props;
  const isDrawing = isVectorImage(source);
  const [measured, setMeasured] = useState({ source: '', isLarge: false });
  useEffect(() => {
    if (isDrawing) return;
    let isCurrent = true;
    void isLargePicture(source).then((isLarge) => isCurrent && setMeasured({ source, isLarge }));
    return () => {
      isCurrent = false;
    };
  }, [source, isDrawing]);
  if (isDrawing) return <GuardedImage {...props} />;
  if (measured.source !== source) return waiting;
  if (measured.isLarge) return <GuardedImage {...props} />;
  return (
    <img
      {...rest}
      src={source}
      alt={alt}
      draggable={false}
      onError={() => onFailed('')}
      style={{ maxWidth, maxHeight, scale }}
    />
  );
}

function GuardedImage({ source, alt, onFailed, waiting, maxWidth, maxHeight, scale }: FileImageProps) {
  const [size, setSize] = useState<{ width: number; height: number } | null>(null);
  return (
    <>
      {!size && waiting}
      <GuardedFrame
        key={source}
        title={alt}
        html={`${PAGE}<script>image.src = ${JSON.stringify(source)}</script>`}
        onMessage={({ width, height }) => {
          if (typeof width === 'number' && typeof height === 'number') setSize({ width, height });
        }}
        onFailed={onFailed}
        className="pointer-events-none flex-none scheme-light"
        style={{
          // Only what has a place in the window is drawn.
          ...(size ? { width: size.width, aspectRatio: `${size.width} / ${size.height}` } : { width: 1, height: 1 }),
          maxWidth,
          maxHeight,
          scale,
        }}
      />
    </>
  );
}
