/*
 * Shows one conversation as a list row: who it is with, when it last changed, a preview line and
 * an unread count. `describeConversation` supplies the title, detail and type, and the deal label
 * and channel then decide what stands beside the title and what fills the preview. Selection, the
 * open menu and archiving are owned by the parent and only passed through to `ListRow`.
 */
import { Archive } from 'lucide-react';
import type { A2AConversation } from '../../../shared/a2a-records';
import { channelRowAbbreviation } from '../../lib/channels';
import { formatRelativeTime } from '../../lib/format';
import { CountBadge } from '../shared/CountBadge';
import { MenuItem } from '../shared/Menu';
import { mergeClassNames } from '../shared/mergeClassNames';
import { conversationBadgeCount } from '../sidebar/conversation-badge-count';
import { ListRow } from '../sidebar/ListRow';
import { ConversationAvatar } from './ConversationAvatar';
import { conversationAvatarProps } from './conversation-avatar-props';
import { type CurrentUser, describeConversation } from './conversation-list';
import { useNamesakeAddress } from './namesakes';
import { getCallerChannel } from './parties';
import { getDealContextLabel } from './platform-agents';

interface ConversationRowProps {
  conversation: A2AConversation;
  currentUser: CurrentUser;
  isSelected: boolean;
  isTabStop: boolean;
  onSelect: () => void;
  onArchive: () => void;
  isArchiving: boolean;
  isActionMenuOpen: boolean;
  onActionMenuChange: (isOpen: boolean) => void;
}

/**
 * Longer text is cut to this many characters before the dots are added: 50 characters stay whole,
 * while 51 become 50 plus "...".
 */
const PREVIEW_LENGTH = 50;
/**
 * Conversation types whose detail is left out beside the title, whether or not there is a deal.
 */
const WITHOUT_DETAIL = ['external_agent_chat', 'external_a2a', 'external_user_to_my_agent'];

export function ConversationRow({ conversation, currentUser, isSelected, ...props }: ConversationRowProps) {
  const info = describeConversation(conversation, currentUser);
  // A deal label takes the preview line in place of the last message, and also drops the detail
  // from the title line.
  const deal = getDealContextLabel(conversation);
  // `false` for any source other than 'channel', which the filter below removes.
  const channel = conversation.source === 'channel' && getCallerChannel(conversation);
  const detail = deal || WITHOUT_DETAIL.includes(info.type) ? null : info.detail;
  const unread = conversationBadgeCount(conversation);
  const address = useNamesakeAddress(conversation.id);
  // Each remaining part brings its own leading dot, so no separator is left over when one is
  // missing. A detail "Sales" without a channel gives " · Sales"; neither gives an empty list and
  // no span.
  const beside = [detail, channel && channelRowAbbreviation(channel)].filter(Boolean).map((text) => ` · ${text}`);
  return (
    <ListRow
      avatar={<ConversationAvatar {...conversationAvatarProps(conversation, info)} size={32} />}
      preview={
        <span className="flex items-center gap-1.5">
          <span className="min-w-0 flex-1 truncate">
            {address && <span className="font-medium text-ink-600">{address} · </span>}
            {deal || previewOf(conversation.last_message)}
          </span>
          <CountBadge count={unread} label="unread" />
        </span>
      }
      isActive={isSelected}
      isTabStop={props.isTabStop}
      onSelect={props.onSelect}
      menu={{
        label: `More actions for ${info.title}`,
        open: props.isActionMenuOpen,
        onOpenChange: props.onActionMenuChange,
        items: (
          <MenuItem
            icon={<Archive size={14} aria-hidden="true" />}
            disabled={props.isArchiving}
            onSelect={props.onArchive}
          >
            <span title="Archive conversation">
              Archive
              <span className="sr-only"> {info.title}</span>
            </span>
          </MenuItem>
        ),
      }}
    >
      <span className={mergeClassNames('min-w-0 flex-1 truncate font-medium', unread > 0 && 'font-semibold')}>
        {info.title}
        {beside.length > 0 && <span className="font-normal text-ink-500">{beside}</span>}
      </span>
      <span className="shrink-0 text-xs text-ink-500 tabular-nums">
        {formatRelativeTime(conversation.updated_at, { shortDate: true })}
      </span>
    </ListRow>
  );
}

/**
 * Null, undefined and '' all get the placeholder sentence, so the row keeps its second line.
 */
const previewOf = (text: string | null | undefined): string => {
  if (!text) return 'No message preview yet.';
  return text.length > PREVIEW_LENGTH ? `${text.slice(0, PREVIEW_LENGTH)}...` : text;
};
