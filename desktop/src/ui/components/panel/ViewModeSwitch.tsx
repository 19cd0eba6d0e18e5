/*
 * Draws a pair of buttons that switch a document between code and preview. It holds no state: the
 * caller passes the mode and gets the choice through onMode.
 */
import type { AdHocFileTab } from '../../store/usePanelStore';
import { Button } from '../shared/Button';

type ViewMode = AdHocFileTab['viewMode'];

/**
 * The order here is the order of the buttons. The type rejects an unknown mode, but doesn't notice
 * one that is left out.
 */
const MODES: [ViewMode, string][] = [
  ['code', 'Code'],
  ['preview', 'Preview'],
];

/** Between a document's text and what it looks like. */
export const ViewModeSwitch = ({ mode, onMode }: { mode: ViewMode; onMode: (mode: ViewMode) => void }) => (
  <fieldset
    aria-label="Show as"
    className="mx-2 mb-1.5 flex w-max first:mt-1.5 flex-none gap-0.5 rounded-md bg-surface-secondary p-0.5"
  >
    {MODES.map(([value, label]) => (
      <Button
        key={value}
        variant="ghost"
        aria-pressed={value === mode}
        onClick={() => onMode(value)}
        className="h-6 rounded-sm px-2.5 text-sm aria-pressed:bg-raised aria-pressed:text-ink-900"
      >
        {label}
      </Button>
    ))}
  </fieldset>
);
