/*
 * Shows one image attachment in a dialog, above it the kind and size of the file and a button that
 * opens it. The picture's URL comes from useAttachmentPreviewSrc. While there is no URL, or once
 * that URL has failed to load, a placeholder icon stands in the picture's place. Opening runs
 * apart from this through useFileOpening, whose state only changes the button's text, so a file
 * can be opened even when its preview is broken.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import type { A2AAttachment } from '../../../shared/a2a-records';
import { formatFileSize } from '../../lib/format';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { mergeClassNames } from '../shared/mergeClassNames';
import { attachmentKindTone, getAttachmentKindLabel, hasPreview, isSvgAttachment, shownFileName } from './attachments';
import { useAttachmentPreviewSrc } from './useAttachmentPreviewSrc';
import { CANNOT_OPEN, type OpenFile, useFileOpening } from './useFileOpening';

interface ImagePreviewModalProps {
  attachment: A2AAttachment;
  onClose: () => void;
  onOpen: OpenFile;
}

/** A picture of a message as large as the window allows. */
export function ImagePreviewModal({ attachment, onClose, onOpen }: ImagePreviewModalProps) {
  const url = useAttachmentPreviewSrc(attachment, hasPreview(attachment));
  // Holds the URL that failed, not a mere flag, so a later URL gets its own try. If "a" fails, "a"
  // is hidden; when the hook then gives "b", it differs from brokenUrl and the image is mounted
  // again.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const { state, open } = useFileOpening(attachment, onOpen);
  const name = shownFileName(attachment);
  return (
    <Dialog
      open
      onClose={onClose}
      size="xl"
      closeLabel="Close image preview"
      title={<span className="block truncate">{name}</span>}
      className="w-auto min-w-[min(20rem,100%)]"
    >
      <div className="flex items-center gap-2 text-sm text-ink-500">
        <span className={mergeClassNames('rounded-sm px-1.5 py-0.5 font-medium', attachmentKindTone(attachment))}>
          {getAttachmentKindLabel(attachment)}
        </span>
        {formatFileSize(attachment.size_bytes)}
        <Button variant="secondary" size="sm" className="ml-auto" onClick={open}>
          {{ idle: 'Open', opening: 'Opening...', error: CANNOT_OPEN }[state]}
        </Button>
      </div>
      {url && url !== brokenUrl ? (
        <img
          src={url}
          alt={name}
          onError={() => setBrokenUrl(url)}
          className={mergeClassNames(
            'mx-auto max-h-[75vh] max-w-full rounded-lg object-contain',
            // It may have no size of its own.
            isSvgAttachment(attachment) && 'w-[75vh]',
          )}
        />
      ) : (
        <div className="mx-auto flex size-64 max-w-full items-center justify-center rounded-lg bg-ink-900/5 text-ink-400">
          <Image size={32} strokeWidth={1.5} aria-hidden="true" />
        </div>
      )}
    </Dialog>
  );
}
