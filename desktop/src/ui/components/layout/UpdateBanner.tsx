/*
 * Follows the desktop updater's status and offers the step that fits it: download, watch the
 * progress, restart, or check again after a failure. Commands go out through `tellUpdater`, whose
 * outcome isn't awaited; the banner moves on only when the next status arrives. `installRequested`
 * remembers the click on an available update and so joins download and installation into one step.
 * A dismissed failure is kept outside the component, so that it outlasts a change of screen.
 */
import { CircleAlert, Download, RotateCw } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import type { UpdaterStatus } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { Button } from '../shared/Button';

const mockStatuses: Record<string, UpdaterStatus> = {
  available: { state: 'available', version: '1.2.0' },
  downloading: { state: 'downloading', percent: 64 },
  downloaded: { state: 'downloaded', version: '1.2.0' },
};

/** A status that the page's address asks for, to look at the banner without an update. */
export function getUpdateMockStatus(): UpdaterStatus | null {
  const name = new URLSearchParams(window.location.search).get('update-mock') ?? '';
  // Looks at own keys alone, so a name such as `toString` gives null and not an inherited
  // function.
  return Object.hasOwn(mockStatuses, name) ? mockStatuses[name]! : null;
}

/**
 * These are also the method names on the bridge's updater, which `tellUpdater` calls by them.
 */
type UpdaterAction = 'check' | 'download' | 'install';

/** What comes of it arrives as the updater's next status. */
const tellUpdater = (action: UpdaterAction) =>
  desktopBridge()
    ?.updater?.[action]()
    .catch((error: unknown) => reportHandled(error));

/** The failure that the user has put away: the banner of the next screen doesn't bring it back. */
let dismissed: string | null = null;

function useUpdaterStatus() {
  const [status, setStatus] = useState(getUpdateMockStatus);

  useEffect(() => {
    const updater = desktopBridge()?.updater;
    // A mock status stays as it is, since the real updater is then neither asked nor listened to.
    if (!updater || getUpdateMockStatus()) return;
    let isPushed = false;
    let isOver = false;
    // Subscribes before asking, so no change between the two is missed.
    const unsubscribe = updater.onStatus((pushed) => {
      isPushed = true;
      // A new push brings the banner back even with the same message as the failure that was put
      // away.
      dismissed = null;
      setStatus(pushed);
    });
    updater.getStatus().then(
      (answer) => {
        // Only the answer to the first question is held against `dismissed`: a new screen asks
        // anew and would otherwise get the same failure again. The answer also gives way to a push
        // that came before it, which is newer.
        const isDismissed = answer.state === 'error' && answer.message === dismissed;
        if (!isPushed && !isOver && !isDismissed) setStatus(answer);
      },
      (error: unknown) => reportHandled(error),
    );
    return () => {
      isOver = true;
      unsubscribe();
    };
  }, []);

  const dismiss = (message: string) => {
    dismissed = message;
    setStatus(null);
  };
  return [status, dismiss] as const;
}

/** Leads through an update. One click on "Update available" downloads and then installs it. */
export function UpdateBanner() {
  const [status, dismiss] = useUpdaterStatus();
  const [installRequested, setInstallRequested] = useState(false);
  // True only when the user asked for the installation and the download is done. The effect below
  // depends on this one value, so it sends `install` when it turns true and not with each render.
  const installsNow = installRequested && status?.state === 'downloaded';

  useEffect(() => {
    if (installsNow) void tellUpdater('install');
  }, [installsNow]);

  if (status?.state === 'error') {
    return (
      <div role="alert" className={card}>
        <CircleAlert size={16} className="mt-0.5 shrink-0 text-error" aria-hidden="true" />
        <div className="flex min-w-0 flex-col items-start gap-1">
          <span className={title}>Update failed</span>
          <span className="break-words text-ink-500">{status.message}</span>
          <div className="mt-1 flex gap-4">
            <Button
              variant="text"
              size="none"
              className="text-accent hover:text-accent-hover"
              onClick={() => {
                // Takes back the earlier click: an update found by this check waits for a new one
                // before it is installed.
                setInstallRequested(false);
                void tellUpdater('check');
              }}
            >
              Retry update check
            </Button>
            <Button variant="text" size="none" onClick={() => dismiss(status.message ?? '')}>
              Dismiss
            </Button>
          </div>
        </div>
      </div>
    );
  }

  if (status?.state === 'available') {
    const install = () => {
      // The click sends only `download`. The states then run from `downloading` to `downloaded`,
      // where `installsNow` turns true and the effect sends `install`.
      setInstallRequested(true);
      void tellUpdater('download');
    };
    return (
      <ActionCard
        icon={<Download size={16} aria-hidden="true" />}
        heading="Update available"
        text="Click to install. Current conversations will be saved."
        onClick={install}
      />
    );
  }

  // Includes `installsNow`, so the progress card stays at 100% until the installation takes over
  // and doesn't turn into "Update ready" for a moment. A status without a percentage counts as 0.
  if (status?.state === 'downloading' || installsNow) {
    const percent = installsNow ? 100 : (status?.percent ?? 0);
    const text = installRequested ? 'Downloading and installing...' : 'Downloading update...';
    return (
      <div className={`${card} flex-col gap-2`}>
        <div className="flex w-full justify-between gap-4">
          <span className={title}>{text}</span>
          <span className="text-ink-500 tabular-nums">{percent}%</span>
        </div>
        <div
          role="progressbar"
          aria-label={text}
          aria-valuenow={percent}
          className="h-1 w-full overflow-hidden rounded-full bg-ink-900/10"
        >
          <div className="h-full rounded-full bg-accent transition-[width]" style={{ width: `${percent}%` }} />
        </div>
      </div>
    );
  }

  // Reached only if the user didn't ask for the installation here, as the branch above has taken
  // the other case.
  if (status?.state === 'downloaded') {
    return (
      <ActionCard
        icon={<RotateCw size={16} aria-hidden="true" />}
        heading="Update ready"
        text={`Restart to install v${status.version}`}
        onClick={() => void tellUpdater('install')}
      />
    );
  }
  return null;
}

/**
 * Stands below the components that use it, which works because they read it when drawn, after the
 * module has run.
 */
const card =
  'flex w-full max-w-104 animate-rise items-start gap-3 rounded-xl bg-raised px-4 py-3 text-left text-base text-ink-700 shadow-float';
const title = 'font-medium text-ink-900';

interface ActionCardProps {
  icon: ReactNode;
  heading: string;
  text: string;
  onClick: () => void;
}

/**
 * The whole card is one button, so its parts are spans: a button may not contain block elements
 * such as `div`.
 */
const ActionCard = ({ icon, heading, text, onClick }: ActionCardProps) => (
  <button type="button" onClick={onClick} className={`${card} transition-colors hover:bg-surface-secondary`}>
    <span className="mt-0.5 shrink-0 text-accent">{icon}</span>
    <span className="flex min-w-0 flex-col gap-0.5">
      <span className={title}>{heading}</span>
      <span className="text-ink-500">{text}</span>
    </span>
  </button>
);
