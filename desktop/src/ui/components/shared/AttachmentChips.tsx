/*
 * Lists the chosen files as small chips, each with its name, size, upload state and a button to
 * remove it. The component keeps no state: status and error come in with each file, and removal is
 * only reported by id, so a chip goes once the owner passes a shorter list.
 */
import { X } from 'lucide-react';
import { memo } from 'react';
import { formatFileSize } from '../../lib/format';
import type { ChosenFile } from '../../store/chosen-file';
import { AttachmentIcon } from './AttachmentIcon';
import { Button } from './Button';
import { mergeClassNames } from './mergeClassNames';
import { Spinner } from './Spinner';

/**
 * The ids also serve as list keys, so they must be unique among the attachments.
 */
interface AttachmentChipsProps {
  attachments: readonly ChosenFile[];
  onRemove: (id: string) => void;
}

/**
 * memo skips a render only while both props stay identical, so an owner should pass the same array
 * and the same callback until something changes. An uploading file shows a spinner in place of its
 * icon; a failed one shows its error, or 'Failed' where that is empty, and can still be removed.
 */
export const AttachmentChips = memo(function AttachmentChips({ attachments, onRemove }: AttachmentChipsProps) {
  // Without files the list is left out entirely, so neither its padding nor its label remains.
  if (attachments.length === 0) return null;
  return (
    <ul aria-label="Attachments" className="flex max-h-32 flex-wrap gap-1.5 overflow-y-auto px-3 pt-3">
      {attachments.map(({ id, name, size, status, error }) => (
        <li
          key={id}
          className={mergeClassNames(
            'flex h-7 max-w-full min-w-0 animate-appear items-center gap-1.5 rounded-lg bg-ink-900/5 pr-0.5 pl-2 text-sm text-ink-600',
            status === 'error' && 'bg-error/9 text-error',
          )}
        >
          {status === 'uploading' ? <Spinner size={13} /> : <AttachmentIcon name={name} />}
          <span className="max-w-52 min-w-0 truncate font-medium" title={name}>
            {name}
          </span>
          <span className="shrink-0">{formatFileSize(size)}</span>
          {status === 'uploading' && <span className="shrink-0">Uploading...</span>}
          {status === 'error' && (
            <span role="alert" className="min-w-0 truncate" title={error}>
              {error || 'Failed'}
            </span>
          )}
          <Button
            variant="ghost-icon"
            size="icon-sm"
            className="text-current"
            aria-label={`Remove ${name}`}
            onClick={() => onRemove(id)}
          >
            <X size={12} aria-hidden="true" />
          </Button>
        </li>
      ))}
    </ul>
  );
});
