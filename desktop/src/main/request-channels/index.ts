/** Every request that the page can make: one file an area, each channel handed to the module that serves it. */
import { bridge } from '../../platform';
import { bridgeMembers, type RequestChannel } from '../../shared/bridge';
import { isDev } from '../run-mode';
import { registerAgentChannels } from './agents';
import { registerApplicationChannels } from './application';
import { registerLinkChannels } from './links';
import { registerFileChannels } from './local-files';
import { registerMessagingChannels } from './messaging';
import { registerSessionChannels } from './sessions';
import { registerSettingsChannels } from './settings';
import { registerSignInChannels } from './sign-in';

/** The updater and the message menu register their own channels, before this. */
export function registerRequestChannels(): void {
  registerApplicationChannels();
  registerFileChannels();
  registerSignInChannels();
  registerLinkChannels();
  registerMessagingChannels();
  registerSessionChannels();
  registerSettingsChannels();
  registerAgentChannels();
  if (!isDev) return;
  const missing = missingChannels();
  if (missing.length) console.warn('[bridge] Channels without a handler:', missing.join(', '));
}

/** Members that the bridge script writes itself ask these; the others stand in the table. */
const OWN_CHANNELS: RequestChannel[] = [
  'receipt:sharePdf',
  'settings:testConnection',
  'settings:testConnectionWithOptions',
  'agents:listFiles',
];

/** Channels that the page can ask and nobody answers. */
export function missingChannels(): RequestChannel[] {
  const handled = new Set(bridge.handledChannels());
  return allRequestChannels().filter((channel) => !handled.has(channel));
}

export function allRequestChannels(): RequestChannel[] {
  const channels = new Set(OWN_CHANNELS);
  const collect = (members: object) => {
    for (const member of Object.values(members)) {
      if (member.kind === 'request') channels.add(member.channel);
      else if (!member.kind) collect(member);
    }
  };
  collect(bridgeMembers);
  return [...channels];
}
