/** Which of the user's own extensions are switched off for all agents: a list for each kind, kept whole. */
import type { UserContentTabContent } from '../../shared/types';
import type { DisabledList } from '../services/extensions';

export type SwitchedContent = Exclude<UserContentTabContent, { tab: 'permissions' }>;

export interface ExtensionSwitch {
  key: string;
  isOn: boolean;
}

export const DISABLED_LISTS: Record<SwitchedContent['tab'], DisabledList> = {
  skills: 'disabled_skills',
  mcp: 'disabled_mcp_servers',
  hooks: 'disabled_hooks',
  plugins: 'disabled_plugins',
};

export function disabledIn(content: SwitchedContent): string[] {
  switch (content.tab) {
    case 'skills':
      return content.disabledSkills;
    case 'mcp':
      return content.disabledMcpServers;
    case 'hooks':
      return content.disabledHooks;
    case 'plugins':
      return content.disabledPlugins;
  }
}

export function withDisabled(content: SwitchedContent, names: string[]): SwitchedContent {
  switch (content.tab) {
    case 'skills':
      return { ...content, disabledSkills: names };
    case 'mcp':
      return { ...content, disabledMcpServers: names };
    case 'hooks':
      return { ...content, disabledHooks: names };
    case 'plugins':
      return { ...content, disabledPlugins: names };
  }
}

/** The others keep their order, those included that aren't found at the moment. */
export function switched(disabled: readonly string[], { key, isOn }: ExtensionSwitch): string[] {
  const others = disabled.filter((one) => one !== key);
  return isOn ? others : [...others, key];
}
