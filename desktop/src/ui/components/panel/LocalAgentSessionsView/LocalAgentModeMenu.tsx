/*
 * Shows the current mode of a session as an icon button that opens a menu of the modes on offer.
 * Choosing one runs the request under a busy flag, which turns the icon into a spinner. The mark
 * in the menu follows `currentModeId` and not the click, so it moves only when the session's own
 * data has changed.
 */
import type { ComponentProps } from 'react';
import type { LocalAgentModes, LocalAgentSession } from '../../../store/usePanelStore/types';
import { Button } from '../../shared/Button';
import { Menu, MenuChoice } from '../../shared/Menu';
import { Spinner } from '../../shared/Spinner';
import { Tooltip } from '../../shared/Tooltip';
import { localAgentModeIcon } from './display-rules';
import { changeLocalAgentMode } from './requests';
import { useBusy } from './useBusy';

interface LocalAgentModeMenuProps {
  session: LocalAgentSession;
  /**
   * Passed beside the session because FollowUpLine has already checked that it is there and offers
   * at least one mode.
   */
  modes: LocalAgentModes;
}

/** How freely the agent works; what there is to choose from is the agent's own. */
export function LocalAgentModeMenu({ session, modes }: LocalAgentModeMenuProps) {
  const [isBusy, run] = useBusy();
  return (
    <Menu align="end" className="max-w-72" trigger={<ModeButton modes={modes} isBusy={isBusy} />}>
      {modes.availableModes.map(({ id, name, description }) => (
        <MenuChoice
          key={id}
          Icon={localAgentModeIcon(name, id)}
          label={name}
          description={description}
          checked={id === modes.currentModeId}
          onChoose={() => run(() => changeLocalAgentMode(session, id))}
        />
      ))}
    </Menu>
  );
}

/**
 * Takes the props of a native button, so that what the menu puts on its trigger reaches the Button
 * through `rest`.
 */
type ModeButtonProps = ComponentProps<'button'> & { modes: LocalAgentModes; isBusy: boolean };

/** It keeps the focus that comes back from the menu, also while a change is under way. */
function ModeButton({ modes: { currentModeId, availableModes }, isBusy, ...rest }: ModeButtonProps) {
  // The current id may be missing from the list; the label is then the id itself, and the tooltip
  // has no description.
  const mode = availableModes.find(({ id }) => id === currentModeId);
  const label = mode?.name || currentModeId;
  const Icon = localAgentModeIcon(mode?.name, currentModeId);
  // The props after `rest` win over those that come from the menu.
  return (
    <Tooltip text={`Mode: ${label}${mode?.description ? ` — ${mode.description}` : ''}`}>
      <Button
        {...rest}
        variant="ghost-tint"
        size="icon-sm"
        aria-busy={isBusy}
        aria-disabled={isBusy}
        aria-label={`Session mode: ${label}`}
      >
        {isBusy ? <Spinner size={13} /> : <Icon size={14} aria-hidden="true" />}
      </Button>
    </Tooltip>
  );
}
