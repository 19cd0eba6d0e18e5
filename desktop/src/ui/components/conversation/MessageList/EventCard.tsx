/*
 * Picks the card for one transcript event by its kind and passes the open permission requests on
 * where a tool or a decision may need them. Results and interrupts ask useToolData whether their
 * tool is known here and, if it is, leave the showing to that tool's card. A request that can be
 * answered goes before that check, so its decision panel appears either way.
 */
import type { PermissionResult } from '../../../../shared/types';
import type { PermissionRequest } from '../../../store/useAppStore/types';
import {
  AssistantTextBlock,
  clampVisualDepth,
  ErrorEventCard,
  NoticeCard,
  traceDepth,
  UserMessageBubble,
} from '../cards';
import { DecisionPanel } from '../decisions';
import { ToolUseCard, useToolData } from '../tools';
import type { AssistantEvent, InterruptEvent, ToolResultEvent, TranscriptEvent } from '../transcript';

export interface EventCardProps<Event = TranscriptEvent> {
  event: Event;
  /** The session's open requests. */
  permissionRequests: readonly PermissionRequest[];
  onPermissionResult?: (toolUseId: string, result: PermissionResult) => void;
}

/** The card of one event. */
export function EventCard({ event, ...rest }: EventCardProps) {
  switch (event.kind) {
    case 'user_message':
      return <UserMessageBubble event={event} />;
    case 'assistant':
      return <AssistantEventBlock event={event} permissionRequests={rest.permissionRequests} />;
    case 'tool_result':
      return <LooseToolResult event={event} />;
    case 'interrupt':
      return <InterruptCard event={event} {...rest} />;
    case 'error':
      return <ErrorEventCard event={event} />;
    case 'interrupt_response':
    case 'spawn_workspace':
      return null;
  }
}

export function AssistantEventBlock({ event, permissionRequests }: EventCardProps<AssistantEvent>) {
  const { tcIdTrace, isError } = event;
  const visualDepth = clampVisualDepth(traceDepth(tcIdTrace));
  return event.contents.map((block, index) => {
    if (block.type === 'tool_use') {
      const { id, name, input, display } = block;
      // The tool's id as key lets a card keep its state when blocks before it shift; an empty id
      // falls back to the position.
      return <ToolUseCard key={id || index} {...{ id, name, input, display, tcIdTrace, permissionRequests }} />;
    }
    const text = block.type === 'thinking' ? block.thinking : block.text;
    return <AssistantTextBlock key={index} text={text} visualDepth={visualDepth} isError={isError} />;
  });
}

/** A result is shown in its tool's card; only one whose tool isn't here stands by itself. */
function LooseToolResult({ event }: { event: ToolResultEvent }) {
  const isShownInTool = useToolData(event.toolUseId) !== undefined;
  if (isShownInTool) return null;
  return event.isError ? (
    <NoticeCard label="Tool failed" tone="error" body={event.content} />
  ) : (
    <NoticeCard label="Tool completed" body={event.content} />
  );
}

function InterruptCard({ event, permissionRequests, onPermissionResult }: EventCardProps<InterruptEvent>) {
  // Asked before any return, because React needs the same hooks at each drawing. An interrupt
  // without a toolUseId is looked up by its own id, which is also what the open requests are
  // matched with.
  const isShownInTool = useToolData(event.toolUseId || event.id) !== undefined;
  const request = permissionRequests.find(({ toolUseId }) => toolUseId === event.id);
  // Without a callback nobody could answer, so an open request then ends as a plain notice, or as
  // nothing if its tool is shown or unnamed.
  if (request && onPermissionResult) {
    return <DecisionPanel request={request} onSubmit={(result) => onPermissionResult(request.toolUseId, result)} />;
  }
  if (isShownInTool || !event.toolName) return null;
  return <NoticeCard label={`Approval requested: ${event.toolName}`} />;
}
