import { useState } from 'react';
import type { PanelTab } from '../../../shared/types';
import { Button } from '../shared/Button';
import { mergeClassNames } from '../shared/mergeClassNames';
import { HtmlFrame } from './HtmlFrame';
import { HtmlSourceView } from './HtmlSourceView';

const MODES = ['Preview', 'Code'] as const;

/** A document that an agent has written: as it looks, or its text. */
export function HtmlPreviewTab({ tab: { label, content = '' } }: { tab: PanelTab }) {
  const [mode, setMode] = useState<(typeof MODES)[number]>('Preview');
  return (
    <>
      <div className="flex shrink-0 gap-0.5 border-b border-line px-2 py-1">
        {MODES.map((name) => (
          <Button
            key={name}
            variant="panel-ghost"
            size="none"
            aria-pressed={name === mode}
            onClick={() => setMode(name)}
            className={mergeClassNames('h-6 px-2 text-sm', name === mode && 'bg-panel-card-hover text-ink-900')}
          >
            {name}
          </Button>
        ))}
      </div>
      {mode === 'Preview' ? (
        <HtmlFrame key={content} title={label} html={content} />
      ) : (
        <HtmlSourceView content={content} />
      )}
    </>
  );
}
