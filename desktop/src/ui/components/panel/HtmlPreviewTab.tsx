/*
 * Shows one HTML document either as a page or as its source, with the choice kept in local state
 * and the preview as its start.
 */
import { useState } from 'react';
import type { PanelTab } from '../../../shared/types';
import type { AdHocFileTab } from '../../store/usePanelStore';
import { StrangersPage } from '../viewer/StrangersPage';
import { HtmlSourceView } from './HtmlSourceView';
import { ViewModeSwitch } from './ViewModeSwitch';

/** A document that an agent has written: as it looks, or its text. */
export function HtmlPreviewTab({ tab: { label, content = '' } }: { tab: PanelTab }) {
  // Held above both views, so the choice outlasts a change of the content, while the page is keyed
  // by its content and mounted anew.
  const [mode, setMode] = useState<AdHocFileTab['viewMode']>('preview');
  return (
    <>
      <ViewModeSwitch mode={mode} onMode={setMode} />
      <div className="flex min-h-0 flex-1 flex-col border-t border-line">
        {mode === 'preview' ? (
          <StrangersPage key={content} title={label} html={content} />
        ) : (
          <HtmlSourceView content={content} />
        )}
      </div>
    </>
  );
}
