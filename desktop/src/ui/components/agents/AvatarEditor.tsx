/*
 * Shows an agent's picture with two controls that open one file chooser and, where a shuffle
 * handler is given, a third that asks for another picture. It keeps no picture of its own: a
 * chosen file or a shuffle request goes up through the callbacks, and the parent answers with a
 * new avatarUrl and busy value. While busy or disabled is set, these controls are blocked
 * together, so a second change can't be started from here during the first.
 */
import { Dices } from 'lucide-react';
import { useRef } from 'react';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';

interface AvatarEditorProps {
  avatarUrl: string;
  name: string;
  slug: string;
  disabled?: boolean;
  /** What is under way. */
  busy?: 'upload' | 'shuffle' | null;
  onPhoto: (file: File) => void;
  /** Without it there are no other pictures to try. */
  onShuffle?: () => void;
}

/** An agent's picture, and the ways to another one. */
export function AvatarEditor({ avatarUrl, name, slug, disabled, busy, onPhoto, onShuffle }: AvatarEditorProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const isBlocked = disabled || Boolean(busy);
  // The file input is hidden, so the picture and the text button pass their click on to it. Before
  // it is mounted the ref is null and nothing happens.
  const choose = () => chooser.current?.click();
  return (
    <div className="flex shrink-0 flex-col items-center gap-1">
      <div className="relative">
        <button
          type="button"
          aria-label={`Change the picture of ${name}`}
          disabled={isBlocked}
          onClick={choose}
          className="block rounded-full outline-offset-2 hover:opacity-90 disabled:opacity-60"
        >
          <AgentAvatar avatarUrl={avatarUrl} name={name} slug={slug} size={56} />
        </button>
        {onShuffle && (
          <Button
            variant="secondary"
            size="icon-sm"
            aria-label="Try a random avatar"
            title="Try a random avatar"
            disabled={isBlocked}
            onClick={onShuffle}
            className="absolute -right-2 -bottom-1 rounded-full bg-raised"
          >
            <Dices size={13} className={busy === 'shuffle' ? 'animate-spin' : undefined} aria-hidden="true" />
          </Button>
        )}
      </div>
      <Button variant="text" size="none" disabled={isBlocked} onClick={choose} className="h-6 text-sm">
        {busy === 'upload' ? 'Uploading…' : 'Change photo'}
      </Button>
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label="Photo"
        accept="image/png,image/jpeg,image/webp,image/gif"
        onChange={({ target }) => {
          // Taken out before the value is cleared, because clearing also empties the input's file
          // list. With no file chosen this is undefined and the parent hears nothing.
          const file = target.files?.[0];
          // The same file can be chosen again.
          target.value = '';
          if (file) onPhoto(file);
        }}
      />
    </div>
  );
}
