import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import { mergeClassNames } from './mergeClassNames';

const KEY_STEP = 16;

interface WidthHandleProps {
  /** What is made wider or narrower. */
  label: string;
  /** The edge of its box on which the handle lies. */
  edge: 'left' | 'right';
  width: number;
  min: number;
  max: number;
  /** Is given values between `min` and `max`. */
  onWidth: (width: number) => void;
}

/** An edge of the box around it, which must be positioned: drag it, or move it with the arrow keys. */
export function WidthHandle({ label, edge, width, min, max, onWidth }: WidthHandleProps) {
  const [drag, setDrag] = useState<{ x: number; width: number } | null>(null);
  const isDragging = drag !== null;
  const outwards = edge === 'right' ? 1 : -1;

  useEffect(() => {
    if (!isDragging) return;
    const { style } = document.documentElement;
    style.cursor = 'col-resize';
    style.userSelect = 'none';
    return () => {
      style.cursor = '';
      style.userSelect = '';
    };
  }, [isDragging]);

  const resize = (wanted: number) => onWidth(Math.min(max, Math.max(min, wanted)));
  const start = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0) return;
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ x: event.clientX, width: shownWidth(event.currentTarget) });
  };
  const moveByKey = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    resize(shownWidth(event.currentTarget) + step * outwards);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved, a separator with a value can
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={width}
      tabIndex={0}
      onPointerDown={start}
      onPointerMove={(event) => drag && resize(drag.width + (event.clientX - drag.x) * outwards)}
      onLostPointerCapture={() => setDrag(null)}
      onKeyDown={moveByKey}
      className={mergeClassNames(
        'group absolute inset-y-0 z-10 flex w-1.5 cursor-col-resize touch-none items-center justify-center outline-none',
        edge === 'right' ? '-right-[3px]' : '-left-[3px]',
      )}
    >
      <div className="h-8 w-[3px] rounded-full bg-transparent transition-colors group-hover:bg-line-strong group-focus-visible:bg-accent group-active:bg-accent/60" />
    </div>
  );
}

/** A small window may leave the box less than its width. */
const shownWidth = (handle: HTMLElement): number => handle.parentElement?.offsetWidth ?? 0;
