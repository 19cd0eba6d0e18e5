import { Dices } from 'lucide-react';
import { useRef, useState } from 'react';
import { AgentAvatar } from './AgentAvatar';
import { Button } from './Button';
import { mergeClassNames } from './mergeClassNames';
import { Tooltip } from './Tooltip';

interface AvatarChoiceProps {
  url: string | null | undefined;
  /** Its initials stand in for a missing picture. */
  name: string;
  /** Accessible name of the picture. */
  label: string;
  disabled?: boolean;
  /** Each ends once the new picture is there, or refused. */
  onUpload: (file: File) => Promise<unknown>;
  onShuffle: () => Promise<unknown>;
  className?: string;
}

/** A picture that can be changed for one from a file, or for another one at random. */
export function AvatarChoice({ url, name, label, disabled, onUpload, onShuffle, className }: AvatarChoiceProps) {
  const picker = useRef<HTMLInputElement>(null);
  const [running, setRunning] = useState<'upload' | 'shuffle' | null>(null);
  const isHeld = disabled || running !== null;
  const run = (kind: 'upload' | 'shuffle', change: Promise<unknown>) => {
    setRunning(kind);
    void change.finally(() => setRunning(null));
  };
  const choose = () => picker.current?.click();
  return (
    <div className={mergeClassNames('flex flex-col items-center gap-1', className)}>
      <div className="relative">
        <button
          type="button"
          aria-label={`${label}: change photo`}
          disabled={isHeld}
          onClick={choose}
          className="block rounded-full"
        >
          <AgentAvatar avatarUrl={url} name={name} label={label} size={64} />
        </button>
        <Tooltip text="Try a random avatar">
          <Button
            variant="secondary"
            size="icon"
            aria-label="Try a random avatar"
            disabled={isHeld}
            onClick={() => run('shuffle', onShuffle())}
            className="absolute -right-1 -bottom-1 rounded-full bg-raised disabled:opacity-100"
          >
            <Dices size={13} aria-hidden="true" className={mergeClassNames(running === 'shuffle' && 'animate-spin')} />
          </Button>
        </Tooltip>
      </div>
      <Button variant="text" size="none" disabled={isHeld} onClick={choose} className="h-7 text-sm">
        {running === 'upload' ? 'Uploading...' : 'Change photo'}
      </Button>
      <input
        ref={picker}
        type="file"
        accept="image/png,image/jpeg,image/webp"
        hidden
        aria-label="Photo"
        onChange={({ target }) => {
          const file = target.files?.[0];
          // Emptied, so that the same file can be chosen again.
          target.value = '';
          if (file) run('upload', onUpload(file));
        }}
      />
    </div>
  );
}
