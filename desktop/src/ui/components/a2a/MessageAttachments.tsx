/*
 * Draws the attachments of a message, each by its kind: an image as a button that asks for the
 * large preview, a video as a player that loads on demand, and the rest as rows that open the
 * file. MessageAttachments passes its callbacks and isOwn on unchanged, and AttachmentView chooses
 * the component. Videos and files open through useFileOpening, whose state they show; images go to
 * onPreviewImage instead. Preview URLs come from useAttachmentPreviewSrc, and each view has
 * something to show while there is none.
 */
import { ExternalLink, Image, Play } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { A2AAttachment } from '../../../shared/a2a-records';
import { formatFileSize } from '../../lib/format';
import { Button } from '../shared/Button';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Spinner } from '../shared/Spinner';
import { Tooltip } from '../shared/Tooltip';
import { AttachmentFileIcon } from './AttachmentFileIcon';
import {
  attachmentKindTone,
  hasPreview,
  isImageAttachment,
  isSvgAttachment,
  isVideoAttachment,
  shownFileName,
} from './attachments';
import { useAttachmentPreviewSrc } from './useAttachmentPreviewSrc';
import { CANNOT_OPEN, type OpenFile, useFileOpening } from './useFileOpening';

interface AttachmentActions {
  /** Fails when the file could not be opened. */
  onOpen: OpenFile;
  onPreviewImage: (attachment: A2AAttachment) => void;
}

interface AttachmentProps extends AttachmentActions {
  attachment: A2AAttachment;
  /** It stands in the user's own bubble, on the brand's colour. */
  isOwn: boolean;
}

interface MessageAttachmentsProps extends AttachmentActions {
  attachments: A2AAttachment[];
  /**
   * True for the user's own bubble. It applies to all files of the message, since the whole set
   * stands in one bubble.
   */
  isOwn: boolean;
}

/** The files of one message: pictures to look at, videos that play in place, rows for the rest. */
export const MessageAttachments = ({ attachments, ...props }: MessageAttachmentsProps) =>
  attachments.length > 0 && (
    <div className="flex w-full min-w-0 flex-col items-start gap-1.5">
      {attachments.map((attachment) => (
        <AttachmentView key={attachment.id} attachment={attachment} {...props} />
      ))}
    </div>
  );

/**
 * Images are tested first, then videos; whatever is neither becomes a file row, so an unknown kind
 * can still be opened.
 */
function AttachmentView(props: AttachmentProps) {
  if (isImageAttachment(props.attachment)) return <ImageAttachment {...props} />;
  return isVideoAttachment(props.attachment) ? <VideoAttachment {...props} /> : <FileAttachment {...props} />;
}

// The widths are shares of the whole conversation: the bubble takes its own from what is in it.
const tileLook = 'relative overflow-hidden rounded-lg outline-offset-2 focus-visible:outline-2';
/**
 * Background and text colour of a tile, seen while the picture is missing or doesn't fill it. The
 * user's own bubble needs light text on a darkened ground.
 */
const groundOf = (isOwn: boolean) => (isOwn ? 'bg-black/15 text-white' : 'bg-ink-900/5 text-ink-500');

function ImageAttachment({ attachment, isOwn, onPreviewImage }: AttachmentProps) {
  const url = useAttachmentPreviewSrc(attachment, hasPreview(attachment));
  // Remembers which URL failed. The icon replaces the picture for that URL only, and a different
  // one from the hook is tried anew.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  return (
    <button
      type="button"
      aria-label={`View ${shownFileName(attachment)}`}
      onClick={() => onPreviewImage(attachment)}
      className={mergeClassNames(tileLook, groundOf(isOwn))}
    >
      {url && url !== brokenUrl ? (
        <img
          src={url}
          alt={shownFileName(attachment)}
          loading="lazy"
          draggable={false}
          onError={() => setBrokenUrl(url)}
          className={mergeClassNames(
            'max-h-64 max-w-[min(24rem,55cqw)] object-cover',
            // It may have no size of its own.
            isSvgAttachment(attachment) && 'w-64',
          )}
        />
      ) : (
        <span className="flex h-32 w-48 max-w-full items-center justify-center">
          <Image size={24} strokeWidth={1.5} aria-hidden="true" />
        </span>
      )}
    </button>
  );
}

/**
 * Moves through three views. First comes a play button over the thumbnail; a click sets isPlaying,
 * which asks for the original and shows a spinner until its URL is there; then the video element
 * takes over and starts by itself. Opening the file outside is a separate path with its own state
 * and works in each of the three.
 */
function VideoAttachment({ attachment, isOwn, onOpen }: AttachmentProps) {
  const name = shownFileName(attachment);
  const [isPlaying, setPlaying] = useState(false);
  const [isMissing, setMissing] = useState(false);
  const { state, open } = useFileOpening(attachment, onOpen);
  // Asked for only where the attachment has a thumbnail. Without one, poster stays empty and the
  // bare tile is shown behind the play button.
  const poster = useAttachmentPreviewSrc(attachment, Boolean(attachment.thumbnail), 'thumbnail');
  // The original is wanted only after a click on play, so a conversation full of videos doesn't
  // fetch them all. The callback returns to the play button and marks the video as missing, so
  // that the same button serves as the retry.
  const url = useAttachmentPreviewSrc(attachment, isPlaying, 'original', () => {
    setPlaying(false);
    setMissing(true);
  });
  // The empty alt is deliberate: the button or status around the picture already carries the name
  // of the file.
  const picture = poster && <img src={poster} alt="" className="absolute inset-0 size-full object-cover" />;
  const frame = mergeClassNames(tileLook, groundOf(isOwn), 'flex h-40 w-96 max-w-full items-center justify-center');
  // Holds one of three elements. Whether it plays is asked before whether there is a URL, so a URL
  // left from before can't bring up the player by itself.
  let player: ReactNode;
  if (!isPlaying) {
    player = (
      <button
        type="button"
        aria-label={`Play ${name}`}
        className={frame}
        onClick={() => {
          // Takes the old failure away before the next try. Otherwise its text would stay over the
          // spinner and the player.
          setMissing(false);
          setPlaying(true);
        }}
      >
        {picture}
        <span className="relative flex size-11 items-center justify-center rounded-full bg-black/55 text-white">
          <Play size={18} fill="currentColor" aria-hidden="true" />
        </span>
      </button>
    );
  } else if (url) {
    player = (
      // biome-ignore lint/a11y/useMediaCaption: the message brings none.
      <video
        src={url}
        poster={poster ?? undefined}
        controls
        autoPlay
        aria-label={name}
        className="max-h-64 max-w-[min(24rem,55cqw)] rounded-lg"
      />
    );
  } else {
    player = (
      <span role="status" aria-label={`Loading ${name}`} className={frame}>
        {picture}
        <span className="relative flex size-11 items-center justify-center rounded-full bg-black/55 text-white">
          <Spinner size={18} />
        </span>
      </span>
    );
  }
  // One line for two failures. A failed opening wins over a failed loading, and the second is
  // shown only as long as isMissing is set, which the next click on play clears.
  const failure = state === 'error' ? CANNOT_OPEN : isMissing ? "Couldn't load — click to retry" : null;
  return (
    <span className="relative flex max-w-full">
      {player}
      {failure && (
        <span role="status" className="absolute top-1.5 left-1.5 rounded-sm bg-black/75 px-2 py-0.5 text-sm text-white">
          {failure}
        </span>
      )}
      <Tooltip text="Open">
        <Button
          variant="ghost-icon"
          size="icon"
          aria-label={`Open ${name}`}
          onClick={open}
          className={mergeClassNames(
            'absolute right-1.5 bg-black/55 text-white hover:bg-black/75 hover:text-white',
            // The player has its own controls at the lower edge.
            isPlaying && url ? 'top-1.5' : 'bottom-1.5',
          )}
        >
          {state === 'opening' ? <Spinner size={13} /> : <ExternalLink size={13} aria-hidden="true" />}
        </Button>
      </Tooltip>
    </span>
  );
}

/**
 * The whole row is one button that opens the file. Its state replaces the icon by a spinner and
 * the size by a text, so the row keeps its shape while it works.
 */
function FileAttachment({ attachment, isOwn, onOpen }: AttachmentProps) {
  const { state, open } = useFileOpening(attachment, onOpen);
  const name = shownFileName(attachment);
  // What stands after the name for each state. At rest that is the file size; the other two are
  // also marked as a status in the markup below, so that a screen reader tells of the change.
  const status = { idle: formatFileSize(attachment.size_bytes), opening: 'Opening...', error: CANNOT_OPEN }[state];
  return (
    <button
      type="button"
      aria-label={state === 'error' ? `Open ${name}: ${CANNOT_OPEN}` : `Open ${name}`}
      title={state === 'error' ? CANNOT_OPEN : `Open ${name}`}
      onClick={open}
      className={mergeClassNames(
        'group flex w-full min-w-0 items-center gap-2 rounded-lg p-1.5 text-left text-sm outline-offset-2',
        isOwn ? 'bg-black/15 text-white hover:bg-black/25' : 'bg-ink-900/5 text-ink-700 hover:bg-ink-900/10',
      )}
    >
      <span
        className={mergeClassNames(
          'flex size-8 shrink-0 items-center justify-center rounded-sm',
          isOwn ? 'bg-white/15' : attachmentKindTone(attachment),
        )}
      >
        {state === 'opening' ? <Spinner /> : <AttachmentFileIcon attachment={attachment} />}
      </span>
      <span className="min-w-0 flex-1 wrap-anywhere">
        <span className="font-medium">{name}</span>
        <span
          role={state === 'idle' ? undefined : 'status'}
          className={state === 'error' && !isOwn ? 'text-error' : ''}
        >
          {'\u00a0· '}
          {status}
        </span>
      </span>
      <ExternalLink
        size={13}
        className="shrink-0 opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100"
        aria-hidden="true"
      />
    </button>
  );
}
