/*
 * Adapts plugins to the shared package list: it supplies their level, the version beside the name
 * and the hint for an empty list. The remaining props go through untouched as `place`, which
 * steers switching, installing and removal.
 */
import type { PluginEntry } from '../../../shared/types';
import { type PackagesProps, PackagesSection } from './PackagesSection';

interface PluginsSectionProps extends PackagesProps {
  plugins: readonly PluginEntry[];
  /** Names of those that are switched on; all are without it. */
  enabledNames?: ReadonlySet<string>;
}

/**
 * A missing or empty layer counts as 'agent'. The result is compared with the scope of installed
 * items, so it decides which removal button a row gets.
 */
const scopeOf = ({ layer }: PluginEntry): string => layer || 'agent';

/** Packages of skills, hooks and servers. */
export const PluginsSection = ({ plugins, enabledNames, ...place }: PluginsSectionProps) => (
  <PackagesSection
    place={place}
    kind="plugin"
    title="Plugins"
    items={plugins}
    scopeOf={scopeOf}
    enabled={enabledNames}
    more={({ version }) => version && <span className="text-sm font-normal text-ink-500">v{version}</span>}
    defaultHint={
      <>
        No plugins discovered. Place plugins in <code>~/.kavu/plugins/</code> or the agent's <code>plugins/</code>{' '}
        folder.
      </>
    }
  />
);
