import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { HTML_PREVIEW_URL } from '../../../shared/constants';
import { desktopBridge } from '../../services/desktop-bridge';

interface HtmlFrameProps {
  title: string;
  /** What the frame is sent. */
  html: string | { html: string; policy: string };
  address?: string;
  /** Told of what the document sends to the window around it. It may come from a stranger. */
  onMessage?: (message: unknown) => void;
  className?: string;
  style?: CSSProperties;
}

/**
 * Shows an HTML document with its scripts, which reach nothing of the application and run in a process of their own.
 * Another text needs another frame.
 */
export function HtmlFrame(props: HtmlFrameProps) {
  const {
    title,
    html,
    address = HTML_PREVIEW_URL,
    onMessage,
    className = 'min-h-0 w-full flex-1 bg-white scheme-light',
    style,
  } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const isSent = useRef(false);
  const take = useEffectEvent((event: MessageEvent) => {
    if (event.source === frame.current?.contentWindow) onMessage?.(event.data);
  });
  useEffect(() => {
    addEventListener('message', take);
    return () => removeEventListener('message', take);
  }, []);

  const send = () => {
    // The next document in the frame may be a stranger's: a link leads there.
    if (!isSent.current) frame.current?.contentWindow?.postMessage(html, '*');
    isSent.current = true;
  };
  const source = desktopBridge()
    ? { src: address, onLoad: send }
    : { srcDoc: typeof html === 'string' ? html : html.html };
  return <iframe ref={frame} {...source} title={title} sandbox="allow-scripts" className={className} style={style} />;
}
