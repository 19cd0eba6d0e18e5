/*
 * Describes the pages of the settings as plain data. A page with a loader has its code fetched by
 * a dynamic import when that loader is called, so naming a page here doesn't load it.
 */
import type { LoadComponent } from '../shared/OnDemand';

/**
 * The id and the label are independent: the page labelled "API and Pricing" has the id
 * 'llm-providers', so a label can be reworded without touching the id.
 */
export interface SettingsSection {
  id: string;
  label: string;
  /** Missing as long as its page isn't built. */
  load?: LoadComponent<object>;
  /** Needs more width than a column of text. */
  isWide?: boolean;
}

/** The pages of the settings, in the order of their menu. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = [
  {
    id: 'account',
    label: 'Account',
    // The page modules export their component by name, so each loader picks it out of the module;
    // renaming a component means changing its loader as well.
    load: () => import('./AccountSection').then((module) => module.AccountSection),
  },
  {
    id: 'notifications',
    label: 'Notifications',
    isWide: true,
    load: () => import('./NotificationsSection').then((module) => module.NotificationsSection),
  },
  {
    id: 'devices',
    label: 'Devices',
    load: () => import('./devices/DevicesSection').then((module) => module.DevicesSection),
  },
  {
    id: 'llm-providers',
    label: 'API and Pricing',
    load: () => import('./providers/ApiAndPricingSection').then((module) => module.ApiAndPricingSection),
  },
  {
    id: 'extensions',
    label: 'Extensions',
    load: () => import('./ExtensionsSection').then((module) => module.ExtensionsSection),
  },
  { id: 'balances', label: 'Balances' },
  { id: 'wallet', label: 'Payments & tax' },
  { id: 'transactions', label: 'Transactions' },
  { id: 'contracts', label: 'Work' },
  {
    id: 'usage',
    label: 'Usage',
    load: () => import('./usage/UsageSection').then((module) => module.UsageSection),
  },
  {
    id: 'help',
    label: 'Help',
    load: () => import('./HelpSection').then((module) => module.HelpSection),
  },
];
