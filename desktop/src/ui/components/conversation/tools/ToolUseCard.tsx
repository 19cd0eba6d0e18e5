/*
 * Draws one tool call as a single line that opens into its items. The call's name, input and
 * display give the title and summary, while the data stored under its id and the open permission
 * requests tell how far it is. From these follow the state word, the spinner and whether there is
 * anything to open. The header gets a toggle only when items exist, and the body is rendered only
 * while open.
 */
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useId, useMemo, useState } from 'react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import type { PermissionRequest, ToolDataEntry, ToolDataItem } from '../../../store/useAppStore/types';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { Spinner } from '../../shared/Spinner';
import { clampVisualDepth, DepthIndent, traceDepth } from '../cards';
import { summarizeToolInput } from './summaries';
import { ToolCardBody } from './ToolCardBody';
import { ToolFilePathLink } from './ToolFilePathLink';
import { onOneLine, truncateText } from './text';
import { toolActivityDisplay } from './tool-activity';
import { toolIcon } from './tool-icons';
import { toolDisplayName } from './tool-names';
import { useToolData } from './useToolData';
import { textMember } from './values';

export interface ToolUseCardProps {
  /** The tool use id. */
  id: string;
  name: string;
  input: Record<string, unknown> | null | undefined;
  display?: unknown;
  /**
   * Gives the depth at which the card is indented, clamped before use.
   */
  tcIdTrace?: string;
  /** The session's open requests. */
  permissionRequests: readonly PermissionRequest[];
}

/**
 * One shared array, so that a card without data doesn't make a new one on each render.
 */
const NO_ITEMS: ToolDataItem[] = [];

/** How far the call is; without anything to tell, what a command is for. */
function statusLine(props: ToolUseCardProps, isAwaiting: boolean, status: ToolDataEntry['status'] | undefined) {
  // The first match wins: an open request outranks whatever status is stored. Pending and finished
  // calls have no state word, which leaves room for the description.
  if (isAwaiting) return { state: 'Waiting for approval' };
  if (status === 'interrupted') return { state: 'Interrupted' };
  if (status === 'error') return { state: 'Failed' };
  // False for other tools; the next line turns that, like an empty description, into undefined.
  const description = props.name === 'Bash' && textMember(props.input ?? undefined, 'description');
  return { description: description ? truncateText(onOneLine(description), 120) : undefined };
}

/** One tool call: what it does, how far it is and what came of it. A line until the user opens it. */
export function ToolUseCard(props: ToolUseCardProps) {
  const { id, name, input, display, tcIdTrace, permissionRequests } = props;
  const entry = useToolData(id);
  const [isOpen, setOpen] = useState(false);
  const bodyId = useId();
  // What display tells wins over what is worked out from name and input, for title and summary
  // separately.
  const { title, summary } = useMemo(() => {
    const shown = toolActivityDisplay(display);
    return {
      title: shown?.title ?? toolDisplayName(name),
      summary: showHiddenCharacters(shown?.summary ?? summarizeToolInput(name, input, display) ?? ''),
    };
  }, [name, input, display]);

  const status = entry?.status;
  const items = entry?.items ?? NO_ITEMS;
  // A request may name the call by either id, so both are compared.
  const isAwaiting = permissionRequests.some(({ toolUseId, toolCallId }) => [toolUseId, toolCallId].includes(id));
  // No stored status yet counts as running, and so does a call that waits for approval, whatever
  // its status says.
  const isRunning = isAwaiting || !status || status === 'pending';
  // The question itself is on the screen, under an id of its own.
  if (name === 'AskUserQuestion' && isRunning && permissionRequests.some(({ toolUseId }) => toolUseId !== id)) {
    // Has to stay behind the hooks above: React needs the same hooks in the same order on every
    // render.
    return null;
  }

  const hasBody = items.length > 0;
  // For these two tools the path takes the place of the summary and is drawn as a link.
  const path = name === 'Read' || name === 'Edit' ? textMember(input ?? undefined, 'path') : undefined;
  const about = path ?? summary;
  // Undefined until a result has come; the link then gets no workspace.
  const result = items.find((item) => item.type === 'result');
  const line = statusLine(props, isAwaiting, status);
  const Icon = toolIcon(name);
  return (
    // Calls of one message stand as close together as those of several.
    <div className="not-last:mb-1">
      <DepthIndent visualDepth={clampVisualDepth(traceDepth(tcIdTrace))}>
        <Header
          label={about ? `${title} (${about})` : title}
          toggle={hasBody ? { isOpen, bodyId, onToggle: () => setOpen(!isOpen) } : undefined}
        >
          <Icon size={14} className="shrink-0 text-ink-400" aria-hidden="true" />
          <span
            className={mergeClassNames(
              path ? 'flex items-baseline whitespace-pre' : 'truncate',
              line.description ? 'max-w-3/5 shrink-0' : 'min-w-0',
            )}
          >
            <span className={mergeClassNames('font-medium', isRunning ? 'text-ink-800' : 'text-ink-600')}>{title}</span>
            {path ? (
              <>
                {' ('}
                <ToolFilePathLink path={path} workspace={result?.content.workspace} />)
              </>
            ) : (
              summary && ` (${summary})`
            )}
          </span>
          {line.state && (
            <span className={mergeClassNames('shrink-0 text-sm', status === 'error' && 'text-error')}>
              {line.state}
            </span>
          )}
          {line.description && <span className="min-w-0 flex-1 truncate text-sm">{line.description}</span>}
          <span className="ml-auto flex shrink-0 items-center gap-1 pl-2">
            <span className="flex size-3.5 items-center">
              {isRunning && (
                <span role="img" aria-label="Tool running" className="text-accent">
                  <Spinner />
                </span>
              )}
            </span>
            <span className="flex size-3.5 items-center text-ink-400">
              {hasBody && (
                <ChevronRight
                  size={14}
                  className={mergeClassNames('transition-transform', isOpen && 'rotate-90')}
                  aria-hidden="true"
                />
              )}
            </span>
          </span>
        </Header>
        {isOpen && hasBody && <ToolCardBody id={bodyId} items={items} toolName={name} toolInput={input} />}
      </DepthIndent>
    </div>
  );
}

interface HeaderProps {
  /**
   * The button has no text inside it, so this is its accessible name: title and subject, as in
   * 'Title (subject)'.
   */
  label: string;
  /**
   * Without it no button is drawn and the line can't be opened. The body's id is passed to
   * aria-controls only while open, since a closed body isn't in the page.
   */
  toggle?: { isOpen: boolean; bodyId: string; onToggle: () => void };
  /**
   * Drawn in a layer that lets pointer events through to the button. A control placed here must
   * turn them on again for itself, or clicks on it would toggle the card.
   */
  children: ReactNode;
}

/** The button lies under the text, so that a link in the text stays a control of its own. */
const Header = ({ label, toggle, children }: HeaderProps) => (
  <div className="relative -mx-2 h-7 text-base text-ink-500">
    {toggle && (
      <button
        type="button"
        aria-label={label}
        aria-expanded={toggle.isOpen}
        aria-controls={toggle.isOpen ? toggle.bodyId : undefined}
        className="absolute inset-0 rounded-md -outline-offset-2 transition-colors hover:bg-ink-900/4"
        onClick={toggle.onToggle}
      />
    )}
    <div className="pointer-events-none relative flex h-full items-center gap-2 px-2">{children}</div>
  </div>
);
