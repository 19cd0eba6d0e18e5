/*
 * Offers a pair of buttons that write the view mode of the given tab to the panel store. Which one
 * is pressed is read from the tab, so the switch moves only when the parent passes the updated
 * tab.
 */
import { type AdHocFileTab, usePanelStore } from '../../../store/usePanelStore';
import { Button } from '../../shared/Button';

const MODES = [
  ['code', 'Code'],
  ['preview', 'Preview'],
] as const;

export const ViewModeSwitch = ({ tab }: { tab: AdHocFileTab }) => (
  <fieldset
    aria-label="Show as"
    className="mx-2 mb-1.5 flex w-max flex-none gap-0.5 rounded-md bg-surface-secondary p-0.5"
  >
    {MODES.map(([mode, label]) => (
      <Button
        key={mode}
        variant="ghost"
        aria-pressed={tab.viewMode === mode}
        onClick={() => usePanelStore.getState().setViewMode(tab.id, mode)}
        className="h-6 rounded-sm px-2.5 text-sm aria-pressed:bg-raised aria-pressed:text-ink-900"
      >
        {label}
      </Button>
    ))}
  </fieldset>
);
