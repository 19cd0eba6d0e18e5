/*
 * Builds a strip of controls for a viewer: a row of fixed height, small buttons, and a pair of
 * them for zooming. One hint serves as both tooltip and accessible name, and the props a caller
 * passes come last, so they override the look set here.
 */
import type { ReactNode } from 'react';
import { Button, type ButtonProps } from '../shared/Button';
import { Tooltip } from '../shared/Tooltip';

export const ViewerToolbar = ({ children }: { children: ReactNode }) => (
  <div className="flex h-9 flex-none items-center justify-center gap-1 border-b border-line px-2 text-sm text-ink-600 tabular-nums">
    {children}
  </div>
);

/** A button whose sign needs a word. */
export const ToolbarButton = ({ hint, ...rest }: ButtonProps & { hint?: string }) => (
  <Tooltip text={hint} side="bottom">
    <Button variant="ghost" size="icon-sm" aria-label={hint} className="w-auto min-w-6 px-1.5 text-sm" {...rest} />
  </Tooltip>
);

interface ZoomButtonsProps {
  zoom: number;
  onOut: () => void;
  onIn: () => void;
}

/**
 * The zoom is a factor, so 1.25 reads as 125%. Nothing limits it here: the callers' handlers
 * decide how far it goes.
 */
export const ZoomButtons = ({ zoom, onOut, onIn }: ZoomButtonsProps) => (
  <>
    <ToolbarButton hint="Zoom out" onClick={onOut}>
      −
    </ToolbarButton>
    <span className="min-w-10 text-center">{Math.round(zoom * 100)}%</span>
    <ToolbarButton hint="Zoom in" onClick={onIn}>
      +
    </ToolbarButton>
  </>
);
