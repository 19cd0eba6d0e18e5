import type { AdHocFileTab } from '../../store/usePanelStore';
import { ScrollRegion } from '../shared/ScrollRegion';
import { MarkdownContent } from './MarkdownContent';

/** A Markdown file as it is meant to be read. */
export const MarkdownFileView = ({ tab, compact }: { tab: AdHocFileTab; compact?: boolean }) => (
  <ScrollRegion label={tab.title} className="size-full p-4">
    <div className="mx-auto max-w-[48rem]">
      <MarkdownContent text={tab.content} compact={compact} gradual />
    </div>
  </ScrollRegion>
);
