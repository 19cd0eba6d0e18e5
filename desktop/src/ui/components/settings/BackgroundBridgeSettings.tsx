/*
 * Shows the state of the background bridge and lets the user enable, start, stop or disable it.
 * One hook holds the state: it reads the status on a timer, and it sends the user's actions
 * through the same control function. The two take turns, as reading stops while an action runs and
 * begins anew when the action ends. The login switch changes only local state, which travels with
 * the next action.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import type { BackgroundBridgeControlRequest, BackgroundBridgeStatus } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { Button } from '../shared/Button';
import { SwitchRow } from '../shared/SwitchRow';

const STATUS_POLL_MS = 15_000;

/** Switches the program on and off that keeps agents connected while the application is closed. */
export function BackgroundBridgeSettings({ onChange }: ChangeProps) {
  const control = desktopBridge()?.backgroundBridge;
  // The hooks sit in a component of their own, so no reading starts where the desktop bridge
  // offers no such control.
  return control ? <Settings control={control} onChange={onChange} /> : null;
}

interface ChangeProps {
  /** The program is a device of its own, which has come or gone. */
  onChange?: () => void;
}

type Control = (request: BackgroundBridgeControlRequest) => Promise<BackgroundBridgeStatus>;

function Settings({ control, onChange }: { control: Control } & ChangeProps) {
  const { status, error, isBusy, autoStart, setAutoStart, act } = useBackgroundBridge(control, onChange);
  const { enabled, paused, running } = status ?? {};
  // A failed call comes before what the bridge reports about itself, and its error before its
  // warning.
  const problem = error || status?.error || status?.warning;
  return (
    <section aria-label="Background connection" className="space-y-3 rounded-lg border border-line p-4">
      <h2 className="text-base font-semibold text-ink-800">Keep agents connected when Kavu is closed</h2>
      <p className="text-sm text-pretty text-ink-500">
        Allow a background bridge on this computer to keep your connected coding agents reachable. Your computer must be
        awake and online, and agent sessions must be running or resumable. Project workspace clients still stop when
        Kavu quits.
      </p>
      <p className="text-sm text-pretty text-ink-500">
        Enabling creates a revocable device connection for agent messaging and delivery, not account or billing
        management. Signing out stops background access.
      </p>
      <p role="status" className="font-medium text-ink-800">
        {describe(status)}
      </p>
      {status?.autoStartSupported === true && (
        <SwitchRow
          label="Start at computer login"
          checked={autoStart ?? false}
          onChange={setAutoStart}
          disabled={isBusy}
        />
      )}
      {status && !status.autoStartSupported && (
        <p className="text-sm text-ink-500">
          Automatic startup is not available on this OS. Start the bridge again after restarting your computer.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant={enabled ? 'secondary' : 'default'}
          disabled={isBusy || !status || status.status === 'other-account'}
          onClick={() => act('enable')}
        >
          {isBusy ? 'Working...' : enabled ? 'Apply settings / restart bridge' : 'Enable background access'}
        </Button>
        {enabled && (
          <>
            <Button variant="secondary" disabled={isBusy} onClick={() => act(paused || !running ? 'start' : 'stop')}>
              {paused || !running ? 'Start bridge' : 'Stop bridge'}
            </Button>
            <Button variant="secondary" disabled={isBusy} onClick={() => act('disable')}>
              Disable background access
            </Button>
          </>
        )}
      </div>
      {problem && (
        <p role="alert" className="text-error">
          {problem}
        </p>
      )}
    </section>
  );
}

/**
 * The order of the checks decides the text. An enabled bridge that is paused and not running reads
 * as stopped, because the pause is tested before the running flag; starting and restarting are
 * likewise named before the plain statement that it is not running.
 */
function describe(status: BackgroundBridgeStatus | null): string {
  if (!status) return 'Checking connection...';
  if (status.status === 'incompatible') return 'Update required: reinstall or update Kavu before reconnecting.';
  if (status.paused && status.enabled) return 'Background connection stopped';
  if (status.status === 'starting') return 'Starting background bridge...';
  if (status.status === 'restarting') return 'Reconnecting background bridge...';
  if (!status.running) return 'Background connection is not running';
  return status.owner === 'cli' ? 'Background bridge running' : 'Bridge running through Desktop';
}

/**
 * Keeps the error of an action apart from that of a reading. The next good reading clears only its
 * own, so a failed action stays visible until the user tries another one.
 */
function useBackgroundBridge(control: Control, onChange?: () => void) {
  const [status, setStatus] = useState<BackgroundBridgeStatus | null>(null);
  const [error, setError] = useState('');
  /** Goes with the next status that is read. */
  const [readError, setReadError] = useState('');
  const [isBusy, setBusy] = useState(false);
  /** What the next action sends; the user's choice goes before what is stored. */
  const [autoStart, setAutoStart] = useState<boolean | null>(null);
  // Lets an action that ends after the section has gone skip its state updates.
  const isShown = useRef(true);

  useEffect(() => {
    // Set again on every mount, because React's strict mode runs the cleanup and then the effect a
    // second time on the same ref.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  useEffect(() => {
    // The busy flag is a dependency, so starting an action clears the timer and marks a reading
    // under way as over; its older answer cannot replace that of the action. When the action ends,
    // the effect runs again and reads at once.
    if (isBusy) return;
    let isOver = false;
    let isReading = false;
    const read = async () => {
      // Skips a turn while the window is hidden or an earlier reading is still unanswered, so slow
      // replies do not pile up.
      if (isReading || document.hidden) return;
      isReading = true;
      try {
        const answer = await control({ action: 'status' });
        if (isOver) return;
        setStatus(answer);
        setReadError('');
        // The stored setting fills in only while there is no choice yet. If the user has switched
        // to false and the bridge still reports true, false stays.
        setAutoStart((choice) => choice ?? answer.autoStart === true);
      } catch (failure) {
        reportHandled(failure);
        if (!isOver) setReadError(errorText(failure, 'Could not read bridge status.'));
      } finally {
        isReading = false;
      }
    };
    void read();
    const timer = setInterval(read, STATUS_POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [control, isBusy]);

  // Sends one action together with the login choice and takes over the status that comes back. On
  // failure the last status and the choice stay as they were.
  const act = useCallback(
    async (action: BackgroundBridgeControlRequest['action']) => {
      setBusy(true);
      setError('');
      try {
        const answer = await control({ action, autoStart: autoStart ?? false });
        if (!isShown.current) return;
        setStatus(answer);
        // The bridge's answer replaces the choice here, so the switch shows what was in fact
        // stored.
        setAutoStart(answer.autoStart === true);
        onChange?.();
      } catch (failure) {
        reportHandled(failure);
        if (isShown.current) setError(errorText(failure, 'Could not update background access.'));
      } finally {
        if (isShown.current) setBusy(false);
      }
    },
    [control, autoStart, onChange],
  );

  return { status, error: error || readError, isBusy, autoStart, setAutoStart, act };
}
