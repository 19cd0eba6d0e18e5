/**
 * How permission rules decide on messages to other agents. A rule names whom it covers; there is no pattern within an
 * address. Of all levels together a refusal beats a question, and a question beats a permission.
 */
import type { Contact, PermissionLevels, PermissionRules } from '../../shared/types';
import type { RuleSection } from '../services/extensions';

export type MessagingDecision = RuleSection;

export interface MessagingPermissionLevels extends PermissionLevels {
  /** The current project's rules. */
  workspace: PermissionRules;
}

export interface RecipientDecision {
  effective: MessagingDecision;
  /** What the project's own rules can bring about. */
  available: Record<MessagingDecision, boolean>;
  /** The wider rule that keeps a choice out of reach. */
  blockingRule: string | null;
}

const withoutAt = (address: string): string => address.replace(/^@/, '');

export const agentMessagingRule = (address: string): string => `AgentMessaging(${withoutAt(address)}:send)`;

export function matchesMessagingRule(rule: string, address: string): boolean {
  const target = /^AgentMessaging\((.+)\)$/s.exec(rule.trim())?.[1];
  if (target === undefined) return false;
  const recipient = withoutAt(address);
  if (['*', 'send', recipient].includes(target)) return true;
  const colon = target.indexOf(':');
  if (colon < 0) return false;
  const first = target.slice(0, colon);
  const second = target.slice(colon + 1);
  const names = (part: string, what: string): boolean => part === what || part === '*';
  return (names(first, 'send') && names(second, recipient)) || (names(first, recipient) && names(second, 'send'));
}

export function firstMatchingMessagingRule(
  { system, user, agent, workspace }: MessagingPermissionLevels,
  section: MessagingDecision,
  address: string,
): string | null {
  const rules = [system, user, agent, workspace].flatMap((level) => level[section]);
  return rules.find((rule) => matchesMessagingRule(rule, address)) ?? null;
}

export function messagingDecision(
  levels: MessagingPermissionLevels,
  address: string,
): { decision: MessagingDecision; matchedRule: string | null } {
  for (const decision of ['deny', 'ask', 'allow'] as const) {
    const matchedRule = firstMatchingMessagingRule(levels, decision, address);
    if (matchedRule !== null) return { decision, matchedRule };
  }
  return { decision: 'ask', matchedRule: null };
}

/** The levels as they would be once the project has decided so. */
export function setWorkspaceMessagingDecision(
  levels: MessagingPermissionLevels,
  address: string,
  decision: MessagingDecision,
): MessagingPermissionLevels {
  const rule = agentMessagingRule(address);
  const { allow, deny, ask } = levels.workspace;
  const others = (rules: string[]) => rules.filter((one) => one !== rule);
  const workspace = { allow: others(allow), deny: others(deny), ask: others(ask) };
  workspace[decision].push(rule);
  return { ...levels, workspace };
}

export function recipientMessagingDecision(levels: MessagingPermissionLevels, address: string): RecipientDecision {
  const { decision: effective, matchedRule } = messagingDecision(levels, address);
  const canBe = (decision: MessagingDecision): boolean =>
    messagingDecision(setWorkspaceMessagingDecision(levels, address, decision), address).decision === decision;
  const available = { allow: canBe('allow'), ask: canBe('ask'), deny: true };
  return { effective, available, blockingRule: available.allow && available.ask ? null : matchedRule };
}

export interface RecipientGroup {
  key: string;
  displayName: string;
  agents: Contact[];
}

export function groupRecipientsByOwner(contacts: readonly Contact[]): RecipientGroup[] {
  const groups = new Map<string, Contact[]>();
  for (const contact of contacts) {
    const owner = (contact.ownerUsername || contact.address.split('/')[0] || contact.address).trim();
    groups.set(owner, [...(groups.get(owner) ?? []), contact]);
  }
  return [...groups]
    .map(([owner, agents]) => ({ key: owner, displayName: owner, agents }))
    .sort((a, b) => a.displayName.localeCompare(b.displayName));
}

export function commonEffectiveDecision(results: readonly RecipientDecision[]): MessagingDecision | null {
  const first = results[0]?.effective;
  return first && results.every(({ effective }) => effective === first) ? first : null;
}

export const groupAvailableDecisions = (results: readonly RecipientDecision[]): RecipientDecision['available'] => ({
  allow: results.every(({ available }) => available.allow),
  ask: results.every(({ available }) => available.ask),
  deny: true,
});
