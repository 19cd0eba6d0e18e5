import { create } from 'zustand';
import { registerUserReset } from './user-reset';

interface SettingsState {
  /** The section that the settings page shows. */
  activeSection: string;
  setActiveSection: (section: string) => void;
}

export const useSettingsStore = create<SettingsState>()((set) => ({
  activeSection: 'account',
  setActiveSection: (activeSection) => set({ activeSection }),
}));

registerUserReset(() => useSettingsStore.setState(useSettingsStore.getInitialState(), true));
