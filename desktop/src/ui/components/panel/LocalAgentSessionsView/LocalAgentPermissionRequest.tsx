/*
 * Puts a local agent's request for permission before the user and sends back the option that is
 * chosen. One busy flag disables all the buttons while the answer is under way, and the chosen id
 * decides which of them shows the spinner. An error held by the permission appears above the
 * buttons, which stay in place for another try.
 */
import { useState } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import type { LocalAgentPermission, LocalAgentSession } from '../../../store/usePanelStore/types';
import { Parameters } from '../../conversation/decisions/Parameters';
import { Button } from '../../shared/Button';
import { Spinner } from '../../shared/Spinner';
import { permissionOptionLabels, sortPermissionOptions } from './display-rules';
import { answerLocalAgentPermission } from './requests';
import { useBusy } from './useBusy';

interface LocalAgentPermissionRequestProps {
  session: LocalAgentSession;
  permission: LocalAgentPermission;
  /** What would be done. */
  call: unknown;
}

/** The agent waits until one of its options is chosen. */
export function LocalAgentPermissionRequest({ session, permission, call }: LocalAgentPermissionRequestProps) {
  const [isBusy, run] = useBusy();
  // Not cleared afterwards. The spinner asks for isBusy as well, so an old id shows nothing.
  const [chosenId, setChosenId] = useState<string | null>(null);
  const { description, error } = permission;
  // The first option after sorting gets the stressed look, but only if it allows; otherwise all
  // the buttons are secondary.
  const options = sortPermissionOptions(permission.options);
  // Made from the sorted list, because labels are matched to options by index. Labels from the
  // unsorted list could name the wrong choice.
  const labels = permissionOptionLabels(options);
  // A press by keyboard has a click count of 0 and a first click 1, so both get here; the second
  // click of a double one has 2 and does not.
  const answer = (optionId: string) =>
    run(() => {
      setChosenId(optionId);
      // Returned, so that `run` is given the promise of the answer to follow.
      return answerLocalAgentPermission(session, permission, optionId);
    });
  return (
    <fieldset
      data-open-permission={permission.permissionId}
      aria-label="Permission Request"
      className="my-1 min-w-0 rounded-lg border border-line-strong bg-raised p-3 text-base"
    >
      <h3 className="font-medium text-ink-900">Permission Request</h3>
      <p className="mt-0.5 wrap-anywhere whitespace-pre-wrap text-ink-700">{showHiddenCharacters(description)}</p>
      {/* The description is the agent's own word for it. */}
      {call != null && <Parameters value={call} className="mt-2" />}
      {error && (
        <p role="alert" className="mt-1 wrap-anywhere text-sm text-error">
          {error}
        </p>
      )}
      <div className="mt-2.5 flex flex-wrap gap-2">
        {options.map((option, index) => (
          <Button
            key={option.id}
            variant={index === 0 && option.isAllow ? 'default' : 'secondary'}
            size="sm"
            disabled={isBusy}
            // After the first click of a double one the next request may stand in this place.
            onClick={({ detail }) => detail < 2 && answer(option.id)}
            className="max-w-full"
          >
            {isBusy && chosenId === option.id && <Spinner size={12} />}
            <span className="truncate">{labels[index]}</span>
          </Button>
        ))}
      </div>
    </fieldset>
  );
}
