import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { isPlainObject } from '../../../shared/values';
import { HtmlFrame } from './HtmlFrame';
import { SHOW_LIMIT_MS, TOO_SLOW } from './show-limit';

interface GuardedFrameProps {
  title: string;
  /** Sends `{ shown }` once all of it stands there, `{ failed }` where it can't, and whatever else its viewer knows. */
  html: string;
  onMessage: (message: Record<string, unknown>) => void;
  /** Told why it is not shown; the frame is to go, and its process with it. */
  onFailed: (reason: string) => void;
  limitMs?: number;
  className?: string;
  style?: CSSProperties;
}

/** Draws what may take forever where it holds up nothing else, and gives up on it in time. */
export function GuardedFrame({ onMessage, onFailed, limitMs = SHOW_LIMIT_MS, ...frame }: GuardedFrameProps) {
  const isShown = useRef(false);
  const giveUp = useEffectEvent(() => {
    if (!isShown.current) onFailed(TOO_SLOW);
  });
  useEffect(() => {
    const limit = setTimeout(giveUp, limitMs);
    return () => clearTimeout(limit);
  }, [limitMs]);
  const take = (message: unknown) => {
    if (!isPlainObject(message)) return;
    if (message.shown) isShown.current = true;
    if (message.failed !== undefined) onFailed(String(message.failed));
    else onMessage(message);
  };
  return <HtmlFrame {...frame} onMessage={take} />;
}
