/*
 * Words the hint in the empty composer by the kind of conversation. Names that are missing or
 * blank lead to a shorter, general text.
 */
import type { ConversationView } from './useConversationView';

/** What the composer says as long as it is empty. */
export function getComposerPlaceholder({
  presentation,
  title,
  assistantName,
  allowsReply,
}: Pick<ConversationView, 'presentation' | 'title' | 'assistantName' | 'allowsReply'>): string {
  // Trimmed so that a blank title counts as none; the general 'Reply…' then also goes without the
  // aside about private instructions.
  const name = title.trim();
  const aside =
    allowsReply && assistantName ? ` (or right-click a message to instruct ${assistantName} privately)` : '';
  switch (presentation.type) {
    case 'own_agent':
      return assistantName ? `Message ${assistantName}…` : 'Message…';
    case 'internal_a2a':
      return 'Reply to the latest message (right-click a message to reply to a specific agent)';
    case 'channel':
    case 'external_user_to_my_agent':
      return name ? `Reply to ${name}${aside}` : 'Reply…';
    // Covers both kinds in which the other side is somebody else's agent or taken for one. The
    // agent's own name goes before the title.
    default: {
      const agent = presentation.counterpartyAgentName?.trim() || name;
      return agent ? `Message ${agent}${aside}` : 'Message…';
    }
  }
}
