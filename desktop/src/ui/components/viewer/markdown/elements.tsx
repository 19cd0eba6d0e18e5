import { type ComponentProps, createContext, createElement, type MouseEvent, type ReactNode, useContext } from 'react';
import type { Components, ExtraProps } from 'react-markdown';
import { usePanelStore } from '../../../store/usePanelStore';
import { Tooltip } from '../../shared/Tooltip';
import { decoded, isNetworkPath, linkTarget } from './link-target';
import { Picture } from './Picture';

/** An absolute path or one from the home folder, as agents write them into their text. */
export const isLocalPathText = (text: string): boolean => /^[/~]\S+$/.test(text);

/** A link that never leads the page away, whatever button it is pressed with. */
function OutsideLink({ target, ...rest }: ComponentProps<'a'> & { target: string }) {
  const open = (event: MouseEvent) => {
    event.preventDefault();
    void usePanelStore.getState().openExternal(target);
  };
  const openWithMiddleButton = (event: MouseEvent) => event.button === 1 && open(event);
  return <a {...rest} href={target} draggable={false} onClick={open} onAuxClick={openWithMiddleButton} />;
}

/** What a heading is called in links to it. */
const headingName = (text: string | null): string =>
  (text ?? '')
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s_-]/gu, '')
    .replaceAll(/\s/g, '-');

/** Leads to a place in the same text: a footnote or a heading. */
function InnerLink({ href, ...rest }: ComponentProps<'a'> & { href: string }) {
  const show = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    const text = event.currentTarget.closest('.markdown');
    const name = decoded(href.slice(1));
    const place =
      text?.querySelector(`#${CSS.escape(`user-content-${name}`)}`) ??
      [...(text?.querySelectorAll('h1, h2, h3, h4, h5, h6') ?? [])].find(
        (one) => headingName(one.textContent) === name,
      );
    place?.scrollIntoView({ block: 'center' });
  };
  return <a {...rest} href={href} draggable={false} onClick={show} onAuxClick={(event) => event.preventDefault()} />;
}

/** A path in the words of a link opens what the link names, and nothing beside it. */
const InLink = createContext(false);

function Link({ node, href = '', ...rest }: ComponentProps<'a'> & ExtraProps) {
  const target = linkTarget(href);
  if (!target) return <span>{rest.children}</span>;
  return (
    <InLink value={true}>
      {href.startsWith('#') ? <InnerLink {...rest} href={href} /> : <OutsideLink {...rest} target={target} />}
    </InLink>
  );
}

const plainText = (children: ReactNode): string =>
  Array.isArray(children) ? children.map(plainText).join('') : typeof children === 'string' ? children : '';

function Code({ className, children }: ComponentProps<'code'>) {
  const text = plainText(children);
  const isInLink = useContext(InLink);
  if (/(^|\s)language-\w/.test(className ?? '') || text.includes('\n')) {
    return <code className={className}>{children}</code>;
  }
  if (isInLink || !isLocalPathText(text) || isNetworkPath(text)) return <code className="inline-code">{children}</code>;
  return (
    <Tooltip text="Open in system editor">
      <OutsideLink target={text}>
        <code className="inline-code">{children}</code>
      </OutsideLink>
    </Tooltip>
  );
}

/** A wide table scrolls in its own box. */
const Table = ({ node, ...rest }: ComponentProps<'table'> & ExtraProps) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable with the keyboard
  <div className="table-box" tabIndex={0}>
    <table {...rest} />
  </div>
);

/** The mark of a task in a list. */
const TaskMark = ({ node, ...rest }: ComponentProps<'input'> & ExtraProps) => (
  <input {...rest} aria-label={rest.checked ? 'Done' : 'To do'} />
);

/** Whatever stands in the page begins below the page's own heading. */
const heading =
  (level: 1 | 2 | 3 | 4 | 5) =>
  ({ node, ...rest }: ComponentProps<'h1'> & ExtraProps) =>
    createElement(`h${level}`, { ...rest, 'aria-level': level + 1 });

export const elements: Components = {
  a: Link,
  code: Code,
  img: Picture,
  input: TaskMark,
  table: Table,
  h1: heading(1),
  h2: heading(2),
  h3: heading(3),
  h4: heading(4),
  h5: heading(5),
};
