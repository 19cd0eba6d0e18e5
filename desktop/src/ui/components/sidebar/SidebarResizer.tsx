import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import { useAppStore } from '../../store/useAppStore';

const KEY_STEP = 16;

/** The right edge of the sidebar: drag it, or move it with the arrow keys. */
export function SidebarResizer() {
  const width = useAppStore((state) => state.sidebarWidth);
  const setWidth = useAppStore((state) => state.setSidebarWidth);
  const [drag, setDrag] = useState<{ x: number; width: number } | null>(null);
  const isDragging = drag !== null;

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

  const start = (event: PointerEvent<HTMLDivElement>) => {
    event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ x: event.clientX, width: useAppStore.getState().sidebarWidth });
  };
  const moveByKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    setWidth(width + step);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved, a separator with a value can
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label="Sidebar width"
      aria-valuemin={140}
      aria-valuemax={400}
      aria-valuenow={width}
      tabIndex={0}
      onPointerDown={start}
      onPointerMove={(event) => drag && setWidth(drag.width + event.clientX - drag.x)}
      onLostPointerCapture={() => setDrag(null)}
      onKeyDown={moveByKey}
      className="group absolute inset-y-0 -right-[3px] z-10 flex w-1.5 cursor-col-resize touch-none items-center justify-center outline-none"
    >
      <div className="h-8 w-[3px] rounded-full bg-transparent transition-colors group-hover:bg-line-strong group-focus-visible:bg-accent group-active:bg-accent/60" />
    </div>
  );
}
