import { type CSSProperties, useEffect, useMemo, useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { desktopBridge } from '../../services/desktop-bridge';
import { isPlainAddress } from '../viewer/harmless-picture';
import { avatarBlobUrlCache, loadAvatarObjectUrl } from './avatar-cache';
import { type AvatarSource, avatarInitials, classifyAvatarUrl } from './avatar-source';
import { mergeClassNames } from './mergeClassNames';

export * from './avatar-cache';
export * from './avatar-source';

interface AgentAvatarProps {
  avatarUrl?: string | null;
  name?: string | null;
  slug?: string | null;
  /** Accessible name, where it is not whose picture it is that matters. Empty where the name stands beside it. */
  label?: string;
  /** Edge length in pixels. */
  size?: number;
  className?: string;
  style?: CSSProperties;
}

/** A round picture of an agent or a person, with their initials where there is none. */
export function AgentAvatar({ avatarUrl, name, slug, label, size = 56, className, style }: AgentAvatarProps) {
  const shownName = name?.trim() || slug?.trim() || 'Agent';
  const source = useMemo(() => classifyAvatarUrl(avatarUrl?.trim() ?? ''), [avatarUrl]);
  const { url, onError } = usePicture(source);
  return (
    <div
      {...(label === '' ? { 'aria-hidden': true } : { role: 'img', 'aria-label': label ?? shownName })}
      className={mergeClassNames(
        'relative flex shrink-0 items-center justify-center overflow-hidden rounded-full bg-accent/10 text-accent',
        className,
      )}
      style={{ width: size, height: size, ...style }}
    >
      {url ? (
        <img
          src={url}
          alt={label ?? shownName}
          draggable={false}
          onError={onError}
          className="absolute inset-0 size-full object-cover"
        />
      ) : (
        // A picture of letters, not a text by which somebody would call a button.
        <span
          aria-hidden="true"
          data-initials={avatarInitials(shownName)}
          className="leading-none font-semibold select-none before:content-[attr(data-initials)]"
          style={initialsStyle(size)}
        />
      )}
    </div>
  );
}

const initialsStyle = (size: number): CSSProperties =>
  size <= 24
    ? { fontSize: Math.max(9, Math.round(size * 0.34)), transform: 'translateY(-0.5px)' }
    : { fontSize: Math.max(10, Math.round(size * 0.4)) };

/** What to show now; a reply for an address that has changed meanwhile is kept in the cache alone. */
function usePicture(source: AvatarSource) {
  const { displayUrl } = source;
  const key = source.cacheKey ?? displayUrl ?? '';
  const isPlain = useMemo(() => isPlainAddress(displayUrl ?? ''), [displayUrl]);
  const [result, setResult] = useState<{ source: AvatarSource; url: string | null } | null>(null);

  useEffect(() => {
    if (!key || isPlain) return;
    let isCurrent = true;
    let stopWaiting: (() => void) | undefined;
    const load = async () => {
      stopWaiting?.();
      try {
        const url = await loadAvatarObjectUrl(source.kind, key, source.displayUrl);
        if (isCurrent) setResult({ source, url });
      } catch (error) {
        reportHandled(error);
        if (isCurrent) stopWaiting = desktopBridge()?.onUserEventStreamConnected?.(load);
      }
    };
    void load();
    return () => {
      isCurrent = false;
      stopWaiting?.();
    };
  }, [source, key, isPlain]);

  const first = isPlain ? displayUrl : avatarBlobUrlCache.get(key);
  return {
    url: result?.source === source ? result.url : first,
    onError: () => setResult({ source, url: null }),
  };
}
