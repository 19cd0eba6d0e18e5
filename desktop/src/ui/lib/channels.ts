/** The messaging services that conversations come in over, by their keys. */
type ByChannel = Readonly<Record<string, string>>;

export const CHANNEL_LABELS: ByChannel = {
  kavu: 'Kavu',
  slack: 'Slack',
  whatsapp: 'WhatsApp',
  wechat: 'WeChat',
  telegram: 'Telegram',
  discord: 'Discord',
  feishu: 'Feishu',
  a2a: 'A2A',
};

export const CHANNEL_BADGE_COLORS: ByChannel = {
  telegram: '#229ED9',
  whatsapp: '#25D366',
  discord: '#5865F2',
  slack: '#611F69',
  wechat: '#07C160',
  feishu: '#3370FF',
};

export const CHANNEL_BADGE_ABBREVIATIONS: ByChannel = {
  telegram: 'TG',
  whatsapp: 'WA',
  discord: 'DC',
  slack: 'SL',
  wechat: 'WC',
  feishu: 'FS',
};

/** Behind the title of a conversation in the list. */
export const CHANNEL_ROW_ABBREVIATIONS: ByChannel = {
  telegram: 'TG',
  whatsapp: 'WA',
  discord: 'DC',
  slack: 'SL',
  kavu: 'KV',
};

const find = (table: ByChannel, key: string): string | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

export function channelLabel(channel: string | null | undefined): string {
  const name = channel?.trim() ?? '';
  return find(CHANNEL_LABELS, name.toLowerCase()) ?? name;
}

/** The service's own colour, as dark as white letters on it need it. */
export const channelBadgeColor = (key: string): string =>
  `color-mix(in srgb, ${find(CHANNEL_BADGE_COLORS, key) ?? '#6a6a6a'} 60%, black)`;
export const channelBadge = (key: string): string =>
  find(CHANNEL_BADGE_ABBREVIATIONS, key) ?? key.slice(0, 2).toUpperCase();
export const channelRowAbbreviation = (key: string): string => find(CHANNEL_ROW_ABBREVIATIONS, key) ?? key;
