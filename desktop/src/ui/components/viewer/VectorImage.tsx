import { type ReactNode, useState } from 'react';
import { GuardedFrame } from './GuardedFrame';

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

export const isVectorImage = (dataUrl: string): boolean => /^data:image\/svg/i.test(dataUrl);

interface VectorImageProps {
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

/** A drawing made of instructions: a few lines of them can ask for billions of shapes. */
export function VectorImage({ source, alt, onFailed, waiting, maxWidth, maxHeight, scale }: VectorImageProps) {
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
