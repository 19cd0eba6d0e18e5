/** The pages of the settings, in the order of their menu. */
export const SETTINGS_SECTIONS = [
  { id: 'account', label: 'Account' },
  { id: 'notifications', label: 'Notifications' },
  { id: 'devices', label: 'Devices' },
  { id: 'llm-providers', label: 'API and Pricing' },
  { id: 'extensions', label: 'Extensions' },
  { id: 'balances', label: 'Balances' },
  { id: 'wallet', label: 'Payments & tax' },
  { id: 'transactions', label: 'Transactions' },
  { id: 'contracts', label: 'Work' },
  { id: 'usage', label: 'Usage' },
  { id: 'help', label: 'Help' },
] as const;
