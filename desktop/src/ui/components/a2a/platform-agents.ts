/** Agents of the platform itself, which talk about a deal or a task. */
import type { A2AConversation } from '../../../shared/a2a-records';
import { trimmed } from '../../../shared/values';
import { webSitePage } from '../../lib/web-site';
import { firstText } from './names';

/** The picture of the platform's own notices; a build may name another one. */
export const PLATFORM_LOGO_URL: string = import.meta.env?.VITE_PLATFORM_LOGO_URL || webSitePage('/logo.svg');

export interface PlatformAgentInfo {
  conversationId: string;
  agentId: string;
  name: string;
  identity: string;
  avatarUrl: string | null;
  description: string;
  contextKind: string | null;
  contextId: string | null;
}

const TASK_MANAGER = 'task-manager';

export function getPlatformAgentInfo(conversation: A2AConversation | null | undefined): PlatformAgentInfo | null {
  if (!conversation?.id || !conversation.counterparty_is_platform_agent) return null;
  const identity = firstText(conversation.counterparty_identity, conversation.counterparty_display_identity);
  const agentId = firstText(conversation.counterparty_platform_agent_id, identity?.replace(/^@/, '').split('/')[1]);
  if (!identity || !agentId) return null;
  return {
    conversationId: conversation.id,
    agentId,
    name: trimmed(conversation.counterparty_agent_name) || agentId,
    identity,
    avatarUrl: trimmed(conversation.counterparty_avatar_url) || null,
    description: trimmed(conversation.counterparty_agent_description),
    contextKind: trimmed(conversation.counterparty_platform_context_kind) || null,
    contextId: trimmed(conversation.counterparty_platform_context_id) || null,
  };
}

type PlatformContext = Pick<PlatformAgentInfo, 'agentId' | 'contextKind' | 'contextId'>;

/** The task manager has one conversation for everything, others one for each context. */
export function isPlatformAgentConversationFor(target: PlatformContext, conversation: A2AConversation): boolean {
  const info = getPlatformAgentInfo(conversation);
  if (!info || info.agentId !== target.agentId) return false;
  // Compared strictly: two contexts that are both null count as the same, so a target without a
  // context must hold null, as getPlatformAgentInfo gives it, and not an empty text.
  const isSameContext = info.contextKind === target.contextKind && info.contextId === target.contextId;
  return info.agentId === TASK_MANAGER || isSameContext;
}

export function getDealContextLabel(conversation: A2AConversation): string | null {
  const isAboutDeal =
    conversation.counterparty_platform_agent_id === TASK_MANAGER &&
    conversation.counterparty_platform_context_kind === 'deal';
  if (!isAboutDeal) return null;
  const label = trimmed(conversation.counterparty_platform_context_label);
  if (label) return label;
  const id = trimmed(conversation.counterparty_platform_context_id);
  // An id that consists of the prefix alone would become empty, so it is then kept whole.
  const short = id.replace(/^deal[-_:]?/i, '') || id;
  // Up to 12 characters stay as they are, and longer ids are cut to 8: "deal-42" gives "Deal 42",
  // and "deal_1234567890abcdef" gives "Deal 12345678". With no id at all, the trim leaves just
  // "Deal".
  return `Deal ${short.length <= 12 ? short : short.slice(0, 8)}`.trim();
}
