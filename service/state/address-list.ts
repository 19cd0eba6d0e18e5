import { normalizeStringList } from '../../desktop/src/shared/agent-config';
import type { Account } from './accounts';

/** Whether a list of "@ada", "@ada/research", "*@example.com" or "*" means somebody, or an agent of theirs. */
export function isListed(list: unknown, { username, email }: Account, agentSlug = ''): boolean {
  const meant = ['*', username, `${username}/${agentSlug}`, `*${email.slice(email.indexOf('@'))}`];
  return normalizeStringList(list).some((entry) => meant.includes(entry.toLowerCase().replace(/^@/, '')));
}
