import type { PanelTab } from '../../../shared/types';
import { MarkdownContent } from '../viewer/MarkdownContent';

export const MarkdownTabView = ({ tab }: { tab: PanelTab }) => (
  <section
    aria-label={tab.label}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard.
    tabIndex={0}
    className="min-h-0 flex-1 overflow-y-auto p-4 outline-offset-[-2px]"
  >
    <MarkdownContent text={tab.content} />
  </section>
);
