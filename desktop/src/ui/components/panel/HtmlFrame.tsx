import { useRef } from 'react';
import { HTML_PREVIEW_URL } from '../../../shared/constants';
import { desktopBridge } from '../../services/desktop-bridge';

/** Shows an HTML document with its scripts, which reach nothing of the application. Another text needs another frame. */
export function HtmlFrame({ title, html }: { title: string; html: string }) {
  const isSent = useRef(false);
  const send = (frame: HTMLIFrameElement) => {
    // The next document in the frame may be a stranger's: a link leads there.
    if (!isSent.current) frame.contentWindow?.postMessage(html, '*');
    isSent.current = true;
  };
  const source = desktopBridge()
    ? { src: HTML_PREVIEW_URL, onLoad: (event: { currentTarget: HTMLIFrameElement }) => send(event.currentTarget) }
    : { srcDoc: html };
  return (
    <iframe {...source} title={title} sandbox="allow-scripts" className="min-h-0 w-full flex-1 bg-white scheme-light" />
  );
}
