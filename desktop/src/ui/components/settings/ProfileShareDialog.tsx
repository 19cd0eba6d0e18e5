/*
 * Shows a link to the user's profile as a QR code that can be scanned, copied as text or saved as
 * an image. Two readings run one after the other: the link is fetched first, and the code is drawn
 * from it once it is there. Copying and saving depend on the link alone, so they still work when
 * the small code can't be drawn. Their failures are shown below the buttons, apart from those of
 * the two readings.
 */
import { Check, Copy, Download, QrCode } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { type Reading, useReading } from '../../lib/useReading';
import { apiJson } from '../../services/api-client';
import { fileService } from '../../services/web-file-service';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { EmptyState } from '../shared/EmptyState';
import { MessageBox } from '../shared/MessageBox';
import { SpinnerLine } from '../shared/Spinner';
import { renderProfileQrCode } from './profile-qr-code';

/**
 * Also the width and height of the image on screen, so the code is drawn at just the size it is
 * shown in.
 */
const SHOWN_SIZE = 248;
const SAVED_SIZE = 1024;
const COPIED_MS = 1600;

/**
 * A reply without a link is turned into an error, so it ends in the retry view and not in an
 * endless spinner.
 */
async function readLink(signal: AbortSignal): Promise<string> {
  const reply = await apiJson<{ share_url?: string } | undefined>('/api/user/profile/share-link', { signal });
  if (!reply?.share_url) throw new Error('The service gave no link');
  return reply.share_url;
}

interface ProfileShareDialogProps {
  displayName: string;
  username: string;
  avatarUrl: string | null;
  onClose: () => void;
}

/** The way to the user's profile, to be scanned, copied or kept as a picture. */
export function ProfileShareDialog({ displayName, username, avatarUrl, onClose }: ProfileShareDialogProps) {
  const link = useReading(readLink);
  const address = link.value;
  // Null while there is no link to draw. The memo keeps the same function for the same address, so
  // a mere re-render doesn't hand `useReading` a new one.
  const code = useReading(useMemo(() => (address ? () => renderProfileQrCode(address, SHOWN_SIZE) : null), [address]));
  const [isCopied, setCopied] = useState(false);
  const [failure, setFailure] = useState('');
  // Puts the button back to "Copy link" after 1.6 seconds, and drops the timer if the dialog
  // closes earlier.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  // Runs one of the button actions. The last failure is cleared first, and an error is reported
  // and replaced by the `failed` text, so the returned promise doesn't reject because of `run`.
  const attempt = async (failed: string, run: () => Promise<void>) => {
    setFailure('');
    try {
      await run();
    } catch (error) {
      reportHandled(error);
      setFailure(failed);
    }
  };
  const copy = () =>
    attempt("Couldn't copy the profile link. Please try again.", async () => {
      // The address is there, since the button is disabled without it. "Copied" is set only after
      // the clipboard has taken the text.
      await navigator.clipboard.writeText(address!);
      setCopied(true);
    });
  const save = () =>
    attempt("Couldn't save the QR image. Please try again.", async () => {
      // Drawn anew at 1024 pixels, as enlarging the 248 pixel image would blur it.
      const image = await renderProfileQrCode(address!, SAVED_SIZE);
      // The image is a data URL; what follows its comma is the base64 content that the file is
      // made from.
      fileService.downloadFile(image.split(',')[1]!, `kavu-${username}-qr.png`, 'image/png', 'base64');
    });

  return (
    <Dialog open onClose={onClose} title="Add me as a friend" closeLabel="Close profile sharing">
      <div className="flex items-center gap-3">
        <AgentAvatar avatarUrl={avatarUrl} name={displayName} size={40} label="" />
        <div className="min-w-0">
          <p className="truncate font-medium text-ink-900">{displayName}</p>
          <p className="truncate text-ink-500">@{username}</p>
        </div>
      </div>
      <div className="mx-auto flex size-62 items-center justify-center overflow-hidden rounded-lg border border-line">
        <Code link={link} code={code} username={username} />
      </div>
      <div className="flex items-center gap-3 text-sm text-ink-500 before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
        or
      </div>
      <div className="flex justify-center gap-2">
        <Button variant="secondary" disabled={!address} onClick={copy}>
          {isCopied ? <Check size={14} aria-hidden="true" /> : <Copy size={14} aria-hidden="true" />}
          <span aria-live="polite">{isCopied ? 'Copied' : 'Copy link'}</span>
        </Button>
        <Button variant="secondary" disabled={!address} onClick={save}>
          <Download size={14} aria-hidden="true" />
          Save image
        </Button>
      </div>
      {failure && <MessageBox tone="error">{failure}</MessageBox>}
    </Dialog>
  );
}

function Code({ link, code, username }: { link: Reading<string>; code: Reading<string>; username: string }) {
  // A failed link goes first, since no code can be drawn without it. Retry then reloads just the
  // reading that failed, and a failed code doesn't fetch the link again.
  const failed = link.error ? link : link.value && code.error ? code : null;
  if (failed) {
    const text =
      failed === link
        ? "We couldn't prepare your profile link. Please try again."
        : "We couldn't render the QR code. Copy link still works.";
    const again = (
      <Button variant="secondary" size="sm" onClick={failed.reload}>
        Retry
      </Button>
    );
    return <EmptyState Icon={QrCode} title={text} action={again} />;
  }
  if (!code.value || !link.value) return <SpinnerLine text="Preparing code..." />;
  return <img src={code.value} width={SHOWN_SIZE} height={SHOWN_SIZE} alt={`QR code for @${username}`} />;
}
