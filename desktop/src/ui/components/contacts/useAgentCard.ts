import { useCallback } from 'react';
import { parseAgentAddress } from '../../../shared/agent-address';
import { asPlainObject, isText } from '../../../shared/values';
import { useReading } from '../../lib/useReading';
import { apiJson } from '../../services/api-client';
import { type Handles, readHandles } from './channel-handles';

interface AgentCardDetails {
  /** Nothing where the card doesn't say. */
  handles?: Handles;
  avatarUrl?: string;
}

/** What another person's agent tells everybody about itself; nothing until it is there, or when it can't be had. */
export function useAgentCard(address: string | null): AgentCardDetails {
  const read = useCallback(async (): Promise<AgentCardDetails> => {
    const agent = parseAgentAddress(address ?? '');
    if (!agent) return {};
    const [user, slug] = [agent.username, agent.slug].map(encodeURIComponent);
    const card = asPlainObject(await apiJson(`/a2a/@${user}/${slug}/.well-known/agent.json`));
    return {
      handles: card?.reachableOn ? readHandles(card.reachableOn) : undefined,
      avatarUrl: isText(card?.avatar_url) ? card.avatar_url : undefined,
    };
  }, [address]);
  return useReading(parseAgentAddress(address ?? '') && !isContactsPreviewMode() ? read : null).value ?? {};
}

/** The design preview of contacts asks the service for nothing. */
export const isContactsPreviewMode = (): boolean =>
  new URLSearchParams(globalThis.location?.search).get('contacts-mock') === '1';
