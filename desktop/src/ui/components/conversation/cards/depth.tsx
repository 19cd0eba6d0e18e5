import type { ReactNode } from 'react';

export const MAX_VISUAL_DEPTH = 4;
export const DEPTH_INDENT_PX = 20;
const GUIDE_DISTANCE_PX = 12;

/** How many tool calls a card stands under; its trace names them, joined by dots. */
export const traceDepth = (tcIdTrace?: string | null): number => (tcIdTrace ?? '').split('.').filter(Boolean).length;

export const clampVisualDepth = (depth: number): number => Math.min(depth, MAX_VISUAL_DEPTH);

/** Moves a card in below the tool call that it belongs to, along a fine line. */
export function DepthIndent({ visualDepth, children }: { visualDepth: number; children: ReactNode }) {
  if (visualDepth <= 0) return children;
  return (
    <div className="relative" style={{ paddingLeft: visualDepth * DEPTH_INDENT_PX }}>
      <span
        aria-hidden="true"
        className="absolute inset-y-0 w-px bg-line"
        style={{ left: visualDepth * DEPTH_INDENT_PX - GUIDE_DISTANCE_PX }}
      />
      {children}
    </div>
  );
}
