/*
 * Shows the strip that quotes the message being answered, with a button to give that target up. It
 * keeps no state of its own: the target and the view come from the parent and the button just
 * calls onClear, so the strip stays until the parent stops rendering it.
 */
import { CornerUpLeft, X } from 'lucide-react';
import type { A2AMessage } from '../../../shared/a2a-records';
import { Button } from '../shared/Button';
import { getMessageSenderLabel } from './message-presentation';
import { truncateText } from './truncate-text';
import type { ConversationView } from './useConversationView';

interface ReplyTargetBarProps {
  target: A2AMessage;
  view: ConversationView;
  onClear: () => void;
}

/** The one message that is being answered. */
export function ReplyTargetBar({ target, view, onClear }: ReplyTargetBarProps) {
  const { participants, agentName, currentUsername, presentation } = view;
  // The message alone doesn't settle what its sender is called; the participants, the names on the
  // user's side and the kind of conversation go into it too.
  const name = getMessageSenderLabel(target, participants, agentName, currentUsername, presentation);
  return (
    <div className="flex animate-appear items-center gap-2 px-3 pt-2 text-sm text-ink-500">
      <CornerUpLeft size={13} className="shrink-0" aria-hidden="true" />
      <p role="status" className="min-w-0 flex-1 truncate">
        Replying to <span className="font-medium text-ink-700">{name}</span> — {truncateText(target.content, 56)}
      </p>
      <Button variant="ghost-icon" size="icon-sm" aria-label="Clear reply target" onClick={onClear}>
        <X size={12} aria-hidden="true" />
      </Button>
    </div>
  );
}
