/**
 * Which settings page is shown, the signed-in user's model providers, and what counts for all of their agents. Keys
 * only pass through on their way out; the store knows whether there is one.
 */
import { create } from 'zustand';
import { keyedQueue } from '../../shared/async';
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import type {
  ConnectionTestOptions,
  ConnectionTestResult,
  LlmSettingsView,
  ProviderConfig,
  RoleAssignment,
  UserContentTabContent,
} from '../../shared/types';
import { onExtensionsChanged } from '../lib/extension-changes';
import { desktopBridge } from '../services/desktop-bridge';
import { changeDisabledExtensions } from '../services/extensions';
import { providerSettings } from '../services/provider-settings';
import { withKnown } from './partly-read';
import {
  DISABLED_LISTS,
  type ExtensionSwitch,
  type SwitchedContent,
  switched,
  withDisabled,
} from './switched-extensions';
import { userScope } from './user-scope';

export type UserContentTab = UserContentTabContent['tab'];

/**
 * `loaded` says that a load has ended, not that it went well: after a failure it is true with
 * `error` set. It goes back to false when extensions change, while `data` stays.
 */
export interface UserContentTabState<Tab extends UserContentTab = UserContentTab> {
  /** The last that could be read; a failed load keeps it. */
  data: Extract<UserContentTabContent, { tab: Tab }> | null;
  loaded: boolean;
  loading: boolean;
  error: string | null;
}

/**
 * The two omitted fields come back as null instead of missing, because `set` merges: a missing
 * field would leave the former value standing.
 */
interface SettingsData extends Omit<LlmSettingsView, 'platformCatalog' | 'offeredError'> {
  platformCatalog: LlmSettingsView['platformCatalog'] | null;
  offeredError: string | null;
  /** They have been read for this user; as long as they haven't, empty says nothing. */
  isLoaded: boolean;
  /**
   * Each tab's entry is typed with the content of that very tab. A tab that was never asked for
   * has no entry.
   */
  userContentTabs: { [Tab in UserContentTab]?: UserContentTabState<Tab> };
  loading: boolean;
  saving: boolean;
  error: string | null;
}

interface SettingsState extends SettingsData {
  /** The section that the settings page shows; it stays when the user changes. */
  activeSection: string;
  setActiveSection: (section: string) => void;

  loadSettings: () => Promise<void>;
  /** The changes answer true once they are saved; otherwise `error` says why they are not. */
  saveProvider: (config: ProviderConfig, apiKey?: string) => Promise<boolean>;
  removeProvider: (id: string) => Promise<boolean>;
  setActiveProvider: (id: string) => Promise<boolean>;
  setRoleOverride: (role: string, assignment: RoleAssignment) => Promise<boolean>;
  clearRoleOverride: (role: string) => Promise<boolean>;
  testConnection: (id: string, options?: ConnectionTestOptions) => Promise<ConnectionTestResult>;

  /** Reads what stands in a tab of the extensions, unless it is known. */
  loadUserContentTab: (tab: UserContentTab, options?: { force?: boolean }) => Promise<void>;
  reloadUserContentTab: (tab: UserContentTab) => Promise<void>;
  /** For all agents of the user. Fails with the service's words; then everything is as it was. */
  switchExtension: (tab: SwitchedContent['tab'], change: ExtensionSwitch) => Promise<void>;
}

/**
 * Both the first state and what a reset merges in. A field that is missing here, like
 * `activeSection`, survives the change of user.
 */
const EMPTY: SettingsData = {
  providers: {},
  activeProviderId: null,
  roleOverrides: {},
  providerApiKeyStatus: {},
  platformProviders: [],
  platformCatalog: null,
  offeredError: null,
  providerModelDefaults: {},
  isLoaded: false,
  userContentTabs: {},
  loading: false,
  saving: false,
  error: null,
};

export const useSettingsStore = create<SettingsState>()((set, get) => {
  // Ties the store to the signed-in user. `same()` gives a check that turns false once the user's
  // data is reset; `newest(kind)` gives one that also turns false when a later request of that
  // kind starts.
  const user = userScope(() => set(EMPTY));
  const providers = () => providerSettings(get);
  // The key is the tab, so switches of one tab wait for each other.
  const switches = keyedQueue<string>();
  // Only marks the tabs. Their content stays in view, and the next loadUserContentTab reads it
  // again because `loaded` is false.
  onExtensionsChanged(() => {
    const tabs = Object.entries(get().userContentTabs).map(([tab, entry]) => [tab, { ...entry, loaded: false }]);
    set({ userContentTabs: Object.fromEntries(tabs) });
  });

  // Shared course of the provider and role changes: write, then read everything again, so that the
  // state shows what was stored and not what was sent. It answers instead of throwing; `failure`
  // is the text handed to errorText for the case at hand.
  async function change(failure: string, write: () => Promise<void>): Promise<boolean> {
    // Taken before the write, so it stands for the user who asked for the change.
    const isSame = user.same();
    set({ saving: true, error: null });
    try {
      await write();
    } catch (error) {
      reportHandled(error);
      // There is no reading after a failure, since loadSettings would clear this error at once.
      if (isSame()) set({ saving: false, error: errorText(error, failure) });
      return false;
    }
    // The write succeeded, but for a user who has left. The answer is still true, and the present
    // user's state isn't touched.
    if (!isSame()) return true;
    set({ saving: false });
    // Awaited, so a caller that gets true finds the new settings in place. If this reading fails,
    // the answer is still true and `error` holds the reason.
    await get().loadSettings();
    return true;
  }

  return {
    ...EMPTY,
    activeSection: 'account',
    setActiveSection: (activeSection) => set({ activeSection }),

    loadSettings: async () => {
      const isCurrent = user.newest('settings');
      set({ loading: true, error: null });
      try {
        // The defaults turn missing fields into null, so that a catalog or error from an earlier
        // answer is overwritten.
        const { platformCatalog = null, offeredError = null, ...settings } = await providers().getAll();
        if (isCurrent()) set({ ...settings, platformCatalog, offeredError, isLoaded: true, loading: false });
      } catch (error) {
        reportHandled(error);
        // The settings read before and `isLoaded` stay as they were; a failed first load therefore
        // leaves `isLoaded` false.
        if (isCurrent()) set({ loading: false, error: errorText(error, 'Failed to load settings') });
      }
    },

    saveProvider: (config, apiKey) => change('Failed to save provider', () => providers().saveProvider(config, apiKey)),
    removeProvider: (id) => change('Failed to remove provider', () => providers().removeProvider(id)),
    setActiveProvider: (id) => change('Failed to set active provider', () => providers().setActiveProvider(id)),
    setRoleOverride: (role, assignment) =>
      change('Failed to set role override', () => providers().setRoleOverride(role, assignment)),
    clearRoleOverride: (role) => change('Failed to clear role override', () => providers().clearRoleOverride(role)),
    // Goes past `change`: neither `saving` nor `error` is touched, and a failure reaches the
    // caller as a rejection.
    testConnection: (id, options) => providers().testConnection(id, options),

    loadUserContentTab: async (tab, { force = false } = {}) => {
      const read = desktopBridge()?.settings.getUserContentTab;
      const before = get().userContentTabs[tab];
      // Without a bridge nothing happens, and no entry is made. Otherwise a plain call is spared
      // only for complete content: data with `unread` set, or an entry like { loaded: true, error:
      // 'Away' }, is read again.
      if (!read || (!force && before?.loaded && before.data && !before.data.unread && !before.error)) return;
      const isCurrent = user.newest(tab);
      // Reads the state at each call, since other tabs may have been loaded during the await.
      // `held` keeps the old data under the new fields, and an earlier error goes away unless
      // `entry` brings one.
      const show = (entry: Partial<UserContentTabState>) => {
        const { userContentTabs } = get();
        const held = { data: null, loaded: false, ...userContentTabs[tab] };
        set({ userContentTabs: { ...userContentTabs, [tab]: { ...held, error: null, ...entry } } });
      };
      show({ loading: true });
      try {
        const data = await read(tab);
        // An empty answer is stored as null with `loaded` true, yet the check above asks again
        // next time because there is no data.
        if (isCurrent()) show({ data: data ? withKnown(before?.data, data) : null, loaded: true, loading: false });
      } catch (error) {
        reportHandled(error);
        console.error(`[settings] Failed to load user content tab '${tab}':`, error);
        if (isCurrent()) show({ loaded: true, loading: false, error: errorText(error, `Failed to load ${tab}`) });
      }
    },

    reloadUserContentTab: (tab) => get().loadUserContentTab(tab, { force: true }),

    switchExtension: (tab, change) => {
      // Taken when the switch is pressed, not when its turn comes, so that a switch still waiting
      // is dropped if the user changes.
      const isSame = user.same();
      // One after another: each is made to what the last one has left.
      return switches(tab, async () => {
        const content = get().userContentTabs[tab]?.data;
        // Without content there is no workspace id to write to; the promise then resolves with
        // nothing changed.
        if (!isSame() || !content) return;
        // The function is applied to the list as the service has it at that moment, not to the one
        // on screen, so changes from another device are kept. A refusal rejects here, before the
        // store is touched.
        const names = await changeDisabledExtensions(DISABLED_LISTS[tab], content.workspaceId, (disabled) =>
          switched(disabled, change),
        );
        if (!isSame()) return;
        const { userContentTabs } = get();
        const entry = { ...userContentTabs[tab], data: withDisabled(content, names) };
        set({ userContentTabs: { ...userContentTabs, [tab]: entry } });
        // Not awaited, so the next switch needn't wait for the reading. loadUserContentTab catches
        // its own failures, so no rejection is left unhandled.
        void get().reloadUserContentTab(tab);
      });
    },
  };
});
