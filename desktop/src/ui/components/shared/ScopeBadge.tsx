import type { ScopeStatusMap } from '../../../shared/types';
import { scopeLabel, unavailableScopes } from '../../lib/config-scopes';
import { Chip } from '../sidebar/Chip';

const SCOPE_BADGE_TONES: ReadonlyMap<string, string> = new Map([
  ['system', ''],
  ['user', 'bg-accent/12 text-accent'],
  ['agent', ''],
  ['workspace', ''],
  ['plugin', 'bg-ink-900/12 text-ink-700'],
]);

/** Names the level that an entry comes from. */
export const ScopeBadge = ({ scope }: { scope: string }) => (
  <Chip className={SCOPE_BADGE_TONES.get(scope) ?? 'text-ink-500'}>{scopeLabel(scope)}</Chip>
);

/** Says which levels a list lacks because they could not be read. */
export function ScopeStatusNotice({ scopeStatus }: { scopeStatus?: ScopeStatusMap }) {
  const lines = unavailableScopes(scopeStatus);
  if (!lines.length) return null;
  return (
    <div role="status" className="text-sm text-ink-500">
      {lines.map((line) => (
        <p key={line}>{line}</p>
      ))}
    </div>
  );
}
