/**
 * Gives channels their display names whatever their case: ' SLACK ' becomes 'Slack', an unknown
 * name is only trimmed, and a missing one becomes empty.
 */
export const CHANNEL_LABELS: Readonly<Record<string, string>> = {
  kavu: 'Kavu',
  slack: 'Slack',
  whatsapp: 'WhatsApp',
  wechat: 'WeChat',
  telegram: 'Telegram',
  discord: 'Discord',
  feishu: 'Feishu',
  a2a: 'A2A',
};

export function channelLabel(channel: string | undefined): string {
  const name = channel?.trim() ?? '';
  const key = name.toLowerCase();
  // Without the own-key check, 'constructor' would yield an inherited function.
  return Object.hasOwn(CHANNEL_LABELS, key) ? CHANNEL_LABELS[key]! : name;
}
