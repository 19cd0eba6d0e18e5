/*
 * Fits skills into the general `PackagesSection`: it supplies the title, the hint and a notice on
 * the state of the scopes, and hands on the properties it doesn't use itself as `place`.
 */
import type { ScopeStatusMap, SkillEntry } from '../../../shared/types';
import { type PackagesProps, PackagesSection } from './PackagesSection';
import { ScopeStatusNotice } from './ScopeBadge';

interface SkillsSectionProps extends PackagesProps {
  skills: readonly SkillEntry[];
  scopeStatus?: ScopeStatusMap;
  /** Names of those that are switched on; all are without it. */
  enabledSkillIds?: ReadonlySet<string>;
}

/**
 * With `||` instead of `??` an empty scope counts as "system" too, not only a missing one.
 */
const scopeOf = ({ scope }: SkillEntry): string => scope || 'system';

/** What agents know how to do. */
export const SkillsSection = ({ skills, scopeStatus, enabledSkillIds, ...place }: SkillsSectionProps) => (
  <PackagesSection
    place={place}
    kind="skill"
    title="Skills"
    items={skills}
    scopeOf={scopeOf}
    enabled={enabledSkillIds}
    notice={<ScopeStatusNotice scopeStatus={scopeStatus} />}
    defaultHint={
      <>
        No skills discovered. Place <code>SKILL.md</code> files in <code>~/.kavu/skills/</code> or the agent's{' '}
        <code>skills/</code> folder.
      </>
    }
  />
);
