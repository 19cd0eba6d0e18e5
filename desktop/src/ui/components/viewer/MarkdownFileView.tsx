import { useMemo } from 'react';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { ScrollRegion } from '../shared/ScrollRegion';
import { MarkdownContent } from './MarkdownContent';
import { ShownFile } from './markdown/picture-source';

/** A Markdown file as it is meant to be read, with the pictures that lie beside it. */
export function MarkdownFileView({ tab, compact }: { tab: AdHocFileTab; compact?: boolean }) {
  const { title, content, path, workspace = '', threadId } = tab;
  const file = useMemo(() => (threadId ? { path, workspace, threadId } : null), [path, workspace, threadId]);
  return (
    <ScrollRegion label={title} className="size-full p-4">
      <div className="mx-auto max-w-[48rem]">
        <ShownFile value={file}>
          <MarkdownContent text={content} compact={compact} gradual />
        </ShownFile>
      </div>
    </ScrollRegion>
  );
}
