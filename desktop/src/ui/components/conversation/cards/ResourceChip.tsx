/*
 * Draws an attachment as a chip with an icon, a name and, where it is known, a size. The plain
 * title picks the icon and goes to openAttachment, while the name that is shown and read aloud
 * passes through showHiddenCharacters first. One button stretches over the whole chip and opens
 * the file.
 */
import { File, FileImage, FileText, FileVideo, type LucideIcon } from 'lucide-react';
import { reportHandled } from '../../../../shared/report-handled';
import type { PromptResource } from '../../../../shared/types';
import { fileBaseName, fileExtension, formatFileSize } from '../../../lib/format';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { openAttachment } from '../../../services/open-attachment';
import { Button } from '../../shared/Button';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { Tooltip } from '../../shared/Tooltip';

/**
 * The extensions are in lower case and without a dot, so fileExtension has to give them in that
 * form to find a match.
 */
const icons: readonly [LucideIcon, string][] = [
  [FileImage, 'png jpg jpeg gif webp svg heic'],
  [FileVideo, 'mp4 mov avi m4v webm mkv'],
  [FileText, 'pdf doc docx txt md rtf xls xlsx csv ppt pptx key'],
];

/**
 * Splitting the list compares whole extensions, where a substring test would take 'do' for 'doc'.
 * An extension in no group, such as 'zip', gets the plain File icon.
 */
export function ResourceTypeIcon({ title }: { title: string }) {
  const extension = fileExtension(title);
  const Icon = icons.find(([, extensions]) => extensions.split(' ').includes(extension))?.[0] ?? File;
  return <Icon size={14} aria-hidden="true" />;
}

/**
 * So many characters at the end of a name are kept from truncation. Of the 26 in
 * 'quarterly-report-final.pdf', the first 14, 'quarterly-repo', may be shortened, while
 * 'rt-final.pdf' stays.
 */
const ENDING_LENGTH = 12;

interface ResourceChipProps {
  resource: PromptResource;
  /** It stands in a message of someone else, on a light ground. */
  isInbound: boolean;
}

/** A file that came with a message. */
export function ResourceChip({ resource, isInbound }: ResourceChipProps) {
  const { uri, size } = resource;
  // An empty title falls back to the URI's name too, which `??` would not do.
  const title = resource.title || fileBaseName(uri);
  const name = showHiddenCharacters(title);
  const open = () =>
    openAttachment({ uri, title }).catch((error: unknown) => {
      // A rejected opening ends here, so the click leaves no unhandled rejection and the chip
      // stays as it was.
      reportHandled(error);
      console.error('Failed to open attachment', error);
    });
  return (
    <span
      className={mergeClassNames(
        'relative flex h-7 max-w-full items-center rounded-lg text-sm transition-colors',
        isInbound ? 'bg-ink-900/5 text-ink-700 hover:bg-ink-900/10' : 'bg-black/15 text-white hover:bg-black/25',
      )}
    >
      <Tooltip text={<span className="wrap-anywhere">{uri}</span>}>
        {/* It takes clicks on the whole chip; its name is what it shows. */}
        <Button
          variant="ghost-tint"
          size="none"
          aria-label={`Open ${name}`}
          onClick={open}
          className="static h-full min-w-0 px-2 font-normal text-inherit after:absolute after:inset-0 hover:bg-transparent hover:text-inherit"
        >
          <ResourceTypeIcon title={title} />
          {/* The ending tells what opening the file does, and stays in sight. */}
          <span className="flex max-w-[220px] whitespace-pre">
            {name.length > ENDING_LENGTH && <span className="truncate">{name.slice(0, -ENDING_LENGTH)}</span>}
            <span>{name.slice(-ENDING_LENGTH)}</span>
          </span>
        </Button>
      </Tooltip>
      {typeof size === 'number' && <span className="shrink-0 pr-2 opacity-85">{formatFileSize(size)}</span>}
    </span>
  );
}
