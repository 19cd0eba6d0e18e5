import { useMemo, useState } from 'react';
import { STRANGERS_PAGE_URL } from '../../../shared/constants';
import { isPlainObject, isText } from '../../../shared/values';
import { usePanelStore } from '../../store/usePanelStore';
import { Button } from '../shared/Button';
import { HtmlFrame } from './HtmlFrame';
import { linkTarget } from './markdown/link-target';

/** A link that is pressed is told to the window around it; within the page it leads where it says. */
const LINKS = `<script>
  for (const name of ['click', 'auxclick']) addEventListener(name, (event) => {
    const link = event.target.closest?.('a[href]');
    if (!link || link.getAttribute('href').startsWith('#')) return;
    event.preventDefault();
    if (event.button < 2) parent.postMessage({ open: link.getAttribute('href') }, '*');
  });
</script>`;

/** The hosts that the text names, except where it only leads to them. */
function hostsIn(html: string): string[] {
  const text = html.replace(/<a\s[^>]*>|\sxmlns(:\w+)?=("[^"]*"|'[^']*')/gi, '');
  const addresses = text.matchAll(/(?:https?:)?\/\/([a-z\d-]+(?:\.[a-z\d-]+)+(?::\d+)?)(?=[/"'\s)?#]|$)/gi);
  return [...new Set(Array.from(addresses, ([, host]) => host!.toLowerCase()))];
}

const policyFor = (hosts: string[]): string =>
  `default-src 'unsafe-inline' 'unsafe-eval' data: blob: ${hosts.map((host) => `https://${host}`).join(' ')}`;

/**
 * A page that an agent has written, with its scripts. Whatever it loads from elsewhere could take along what the agent
 * has read, so it loads nothing before the user has seen from whom.
 */
export function StrangersPage({ title, html }: { title: string; html: string }) {
  const hosts = useMemo(() => hostsIn(html), [html]);
  const [mayLoad, setMayLoad] = useState(false);
  const [wanted, setWanted] = useState<string>();
  const take = (message: unknown) => {
    if (isPlainObject(message) && isText(message.open)) setWanted(linkTarget(message.open));
  };
  return (
    <>
      {hosts.length > 0 && !mayLoad && (
        <Notice text={`Nothing was loaded from ${hosts.join(', ')}.`} action="Load" onClick={() => setMayLoad(true)} />
      )}
      {wanted && (
        <Notice
          text={wanted}
          action="Open link"
          onClick={() => {
            setWanted(undefined);
            void usePanelStore.getState().openExternal(wanted);
          }}
        />
      )}
      <HtmlFrame
        key={String(mayLoad)}
        title={title}
        address={STRANGERS_PAGE_URL}
        html={{ html: html + LINKS, policy: policyFor(mayLoad ? hosts : []) }}
        onMessage={take}
      />
    </>
  );
}

const Notice = ({ text, action, onClick }: { text: string; action: string; onClick: () => void }) => (
  <div
    role="status"
    className="flex flex-none items-center gap-2 border-b border-line bg-surface-secondary py-1.5 pr-2 pl-3 text-ink-700"
  >
    <span className="line-clamp-2 min-w-0 flex-1 wrap-anywhere">{text}</span>
    <Button variant="secondary" size="sm" onClick={onClick}>
      {action}
    </Button>
  </div>
);
