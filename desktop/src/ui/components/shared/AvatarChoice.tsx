import { Dices } from 'lucide-react';
import { useRef, useState } from 'react';
import { AgentAvatar } from './AgentAvatar';
import { Button } from './Button';
import { mergeClassNames } from './mergeClassNames';
import { Tooltip } from './Tooltip';

export const PHOTO_TYPES = 'image/png,image/jpeg,image/webp';

interface AvatarChoiceProps {
  url: string | null | undefined;
  /** Its initials stand in for a missing picture; without it those of the slug. */
  name: string;
  slug?: string;
  /** Accessible name of the picture, which opens the choice of a file. */
  label?: string;
  disabled?: boolean;
  accept?: string;
  /** Both end once the new picture is there, or refused. */
  onPhoto: (file: File) => Promise<unknown>;
  /** Missing where there are no other pictures to try. */
  onShuffle?: () => Promise<unknown>;
  className?: string;
}

/** The picture of a person or an agent, and the ways to another one. */
export function AvatarChoice(props: AvatarChoiceProps) {
  const { url, name, slug, label = `Change the picture of ${name}`, accept = PHOTO_TYPES, onPhoto, onShuffle } = props;
  const chooser = useRef<HTMLInputElement>(null);
  const [running, setRunning] = useState<'upload' | 'shuffle' | null>(null);
  const [isUnreadable, setUnreadable] = useState(false);
  const isHeld = props.disabled || running !== null;
  const run = (kind: 'upload' | 'shuffle', change: Promise<unknown>) => {
    setRunning(kind);
    void change.finally(() => setRunning(null));
  };
  /** Whatever a file calls itself: the picture that there is goes only for another one. */
  const upload = async (file: File) => {
    const picture = await createImageBitmap(file).catch(() => null);
    setUnreadable(!picture);
    if (!picture) return;
    picture.close();
    await onPhoto(file);
  };
  const choose = () => chooser.current?.click();
  return (
    <div className={mergeClassNames('flex shrink-0 flex-col items-center gap-1', props.className)}>
      <div className="relative">
        <button
          type="button"
          aria-label={label}
          disabled={isHeld}
          onClick={choose}
          className="block rounded-full outline-offset-2 hover:opacity-90"
        >
          <AgentAvatar avatarUrl={url} name={name} slug={slug} size={64} />
        </button>
        {onShuffle && (
          <Tooltip text="Try a random avatar">
            <Button
              variant="secondary"
              size="icon"
              aria-label="Try a random avatar"
              disabled={isHeld}
              onClick={() => run('shuffle', onShuffle())}
              className="absolute -right-1 -bottom-1 rounded-full bg-raised disabled:opacity-100"
            >
              <Dices
                size={13}
                aria-hidden="true"
                className={mergeClassNames(running === 'shuffle' && 'animate-spin')}
              />
            </Button>
          </Tooltip>
        )}
      </div>
      <Button variant="text" size="none" disabled={isHeld} onClick={choose} className="h-7 text-sm">
        {running === 'upload' ? 'Uploading...' : 'Change photo'}
      </Button>
      {isUnreadable && (
        <p role="alert" className="max-w-40 text-center text-sm text-balance text-error">
          This file is not a picture.
        </p>
      )}
      <input
        ref={chooser}
        type="file"
        accept={accept}
        hidden
        aria-label="Photo"
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Emptied, so that the same file can be chosen again.
          target.value = '';
          if (file) run('upload', upload(file));
        }}
      />
    </div>
  );
}
