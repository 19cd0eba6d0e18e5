/** Where else an agent can be reached: a handle for each channel. */
import type { ChannelConfig } from '../../../shared/types';
import { isPlainObject, isText } from '../../../shared/values';

export type Handles = [channel: string, handle: string][];

export function getChannelHandle(config: ChannelConfig): string | undefined {
  if (config.channel === 'whatsapp') return config.connected_identity || config.phone_number;
  if (config.channel === 'wechat') return config.wechat_id;
  return undefined;
}

/** A later account of a channel takes the place of an earlier one. */
export function ownChannelHandles(configs: ChannelConfig[]): Handles {
  const handles = new Map<string, string>();
  for (const config of configs) {
    const handle = config.enabled && getChannelHandle(config);
    if (handle) handles.set(config.channel, handle);
  }
  return [...handles];
}

/** As others give them. */
export const readHandles = (value: unknown): Handles =>
  isPlainObject(value) ? Object.entries(value).filter((entry): entry is [string, string] => isText(entry[1])) : [];
