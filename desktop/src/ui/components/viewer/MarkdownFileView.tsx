import type { AdHocFileTab } from '../../store/usePanelStore';
import { MarkdownContent } from './MarkdownContent';

/** A Markdown file as it is meant to be read. */
export const MarkdownFileView = ({ tab, compact }: { tab: AdHocFileTab; compact?: boolean }) => (
  <section
    aria-label={tab.title}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable with the keyboard
    tabIndex={0}
    className="size-full overflow-y-auto overscroll-contain p-4 -outline-offset-2"
  >
    <div className="mx-auto max-w-[48rem]">
      <MarkdownContent text={tab.content} compact={compact} gradual />
    </div>
  </section>
);
