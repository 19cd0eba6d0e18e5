/** What a user can grant, one by one, to an assistant that is connected to the account from outside. */
export const MCP_PERMISSION_OPTIONS = [
  {
    key: 'general_permissions',
    title: 'General permissions',
    description: 'Let this assistant approve commands, file changes and other non-deal actions, and answer questions.',
  },
  {
    key: 'work_permissions',
    title: 'Work and payment permissions',
    description:
      'Let this assistant respond to Kavu contract, payment and delivery decisions. Payments under the EU/UK consent profile still require your approval in the Kavu app or MCP widget.',
  },
  {
    key: 'wallet_setup',
    title: 'Wallet setup',
    description:
      'Let this assistant request setup links for payment methods, payouts and tax. This does not authorise spending.',
  },
] as const;

export type McpPermissionKey = (typeof MCP_PERMISSION_OPTIONS)[number]['key'];

/** Where the service keeps the permissions of a connected assistant; its device id has the form "oauth:<id>". */
export const mcpPermissionsPath = (deviceId: string): string =>
  `/api/user/devices/oauth/${encodeURIComponent(deviceId.slice('oauth:'.length))}/permissions`;
