/*
 * Renders the text, tool and plan items of a transcript. Text and tool lines share `Line`, which
 * puts a glyph in a narrow fixed column, and the plan is indented by the same width so that its
 * text lines up with theirs. Glyphs and role colours come from the display rules; what is decided
 * here is which parts appear and what a screen reader is told.
 */
import type { ReactNode } from 'react';
import { type LocalAgentTranscriptItem, type PlanEntry, toolKindLabel } from '../../conversation/tools/local-agent';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { MarkdownContent } from '../../viewer/MarkdownContent';
import {
  planEntryGlyph,
  toolStatusGlyph,
  transcriptGlyphClass,
  transcriptRoleClass,
  transcriptRoleGlyph,
} from './display-rules';

/**
 * Picks the member of the item union with the given kind, so each component sees just the fields
 * of its own.
 */
type Item<Kind extends LocalAgentTranscriptItem['kind']> = Extract<LocalAgentTranscriptItem, { kind: Kind }>;

/**
 * `className` colours the whole row and the glyph inherits it, unless `glyphClass` sets a colour
 * of its own, as the assistant's grey dot does. The glyph is hidden from screen readers, so it
 * must not be the only carrier of a meaning.
 */
interface LineProps {
  glyph: string;
  glyphClass?: string;
  className?: string;
  children: ReactNode;
}

/** The glyphs stand in a column of their own. */
const Line = ({ glyph, glyphClass, className, children }: LineProps) => (
  <div className={mergeClassNames('flex text-sm/[18px]', className)}>
    <span aria-hidden="true" className={mergeClassNames('w-5 shrink-0 select-none', glyphClass)}>
      {glyph}
    </span>
    <div className="min-w-0 flex-1">{children}</div>
  </div>
);

/**
 * Only the agent's words are rendered as markdown. Other roles appear as typed, with their line
 * breaks kept and no character taken as formatting.
 */
export const LocalAgentTextLine = ({ item: { role, text } }: { item: Item<'text'> }) => (
  <Line glyph={transcriptRoleGlyph(role)} glyphClass={transcriptGlyphClass(role)} className={transcriptRoleClass(role)}>
    {role === 'assistant' ? (
      <MarkdownContent text={text} compact flatCode />
    ) : (
      <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
    )}
  </Line>
);

export function LocalAgentToolLine({ item }: { item: Item<'tool'> }) {
  // At most four leading spaces are cut from each line of `body`: a line indented by six keeps
  // two, one indented by three is unchanged.
  const { title, toolKind, status, body, diffStats } = item;
  // A tool of kind 'other' that has a title shows the title alone; without a title the general
  // label is still shown, so the line is not left bare.
  const label = toolKind === 'other' && title ? '' : toolKindLabel(toolKind);
  // Empty unless the call failed or is in progress, which is why the label for screen readers
  // below has just two cases.
  const glyph = toolStatusGlyph(status);
  return (
    <Line glyph="●" glyphClass="text-[7px] text-ink-400">
      <div className="flex gap-1.5">
        <span className="truncate text-ink-500" title={title}>
          {label && <b className="font-medium text-ink-800">{label}</b>}
          {label && title && ' '}
          {title}
        </span>
        {diffStats && (
          <span className="shrink-0 text-ink-500 tabular-nums">
            (<span className="text-success">+{diffStats.added}</span>{' '}
            <span className="text-error">-{diffStats.removed}</span>)
          </span>
        )}
        {glyph && (
          <span
            role="img"
            aria-label={status === 'failed' ? 'Failed' : 'In progress'}
            className={status === 'failed' ? 'text-error' : 'text-ink-500'}
          >
            {glyph}
          </span>
        )}
      </div>
      {body && (
        <pre className="mt-0.5 font-mono text-xs wrap-anywhere whitespace-pre-wrap text-ink-500">
          {/* Wrapped lines are indented like the others where the box is, not the text. */}
          {body.replace(/^ {4}/gm, '')}
        </pre>
      )}
    </Line>
  );
}

/**
 * An empty plan gives `false`, which React draws as nothing. Entries are keyed by place, so two
 * with the same text do not clash, and a status such as "in_progress" is read out as "in
 * progress".
 */
export const LocalAgentPlan = ({ entries }: { entries: PlanEntry[] }) =>
  entries.length > 0 && (
    <div className="pl-5 text-sm/[18px] text-ink-500">
      <div className="font-medium text-ink-800">Plan</div>
      <ul>
        {entries.map(({ content, status }, index) => (
          <li key={index} className={mergeClassNames('flex gap-1.5', status === 'in_progress' && 'text-ink-900')}>
            <span role="img" aria-label={status.replaceAll('_', ' ')}>
              {planEntryGlyph(status)}
            </span>
            <span className="min-w-0 wrap-anywhere">{content}</span>
          </li>
        ))}
      </ul>
    </div>
  );
