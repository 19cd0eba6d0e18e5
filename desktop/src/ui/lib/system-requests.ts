/** Reading the requests that wait for the user outside any conversation, and what they are called. */
import type { PendingSystemRequest } from '../../shared/types';
import { asPlainObject, isPlainObject, isText } from '../../shared/values';
import { showHiddenCharacters } from './hidden-characters';

const textsOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(asPlainObject(value) ?? {}).flatMap(([name, text]) =>
      isText(text) && text.trim() !== '' ? [[name, showHiddenCharacters(text)]] : [],
    ),
  );

/**
 * Programs on other machines write most of a request, so that only its texts are taken, and none can turn round the
 * application's own words beside it. Null for other kinds.
 */
export function readSystemRequest(value: unknown): PendingSystemRequest | null {
  const { id, kind, description } = textsOf(value);
  const input = asPlainObject(asPlainObject(value)?.tool_input);
  if (!id) return null;
  const about = { id, ...(description ? { description } : {}) };
  if (kind === 'wallet_user_action') return { ...about, kind, tool_input: textsOf(input) };
  if (kind !== 'local_agent_connection') return null;
  const { previous_connection: previous } = input ?? {};
  const replaced = isPlainObject(previous) ? { previous_connection: textsOf(previous) } : {};
  return { ...about, kind, tool_input: { ...textsOf(input), ...replaced } };
}

export const WALLET_TITLE = 'Payment setup required';
export const WALLET_TEXT = 'Continue this setup step in your secure browser.';

export function approvalRequestTitle(request: PendingSystemRequest): string {
  if (request.kind === 'wallet_user_action') return request.tool_input.title ?? WALLET_TITLE;
  const agent = request.tool_input.agent_name ?? request.tool_input.agent_slug;
  return agent ? `${agent} wants to connect` : 'Agent connection request';
}
