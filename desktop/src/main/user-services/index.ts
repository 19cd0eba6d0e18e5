/*
 * Gathers what runs on behalf of a signed-in user into one ordered list, where an entry supplies
 * just the hooks it needs. Streams share a small factory, the larger services come from
 * neighbouring modules, and the rest are written in place. Position in the list matters, because
 * it sets the order of starting and ending.
 */
import { stopAgentFileSync } from '../libs/agent-store';
import { inBackground } from '../libs/background';
import { startDesktopControlStreamLoop, stopDesktopControlStreamLoop } from '../libs/desktop-control';
import { refreshLocalBrokerUser, stopLocalBroker } from '../libs/local-broker';
import { startUserEventStreamLoop, stopUserEventStreamLoop } from '../libs/user-events';
import type { UserService } from '../libs/user-work';
import {
  autoStartWeChatBridges,
  cleanupOrphanedWeChatBridges,
  stopAllWeChatBridges,
} from '../libs/wechat-bridge-spawner';
import { autoStartBridges, cleanupOrphanedBridges, stopAllWhatsAppBridges } from '../libs/whatsapp-bridge-spawner';
import { startLocalBrokerInBackground } from '../local-broker-start';
import { backgroundAccess } from './background-access';
import { sessionFollowing } from './session-following';
import { workspaces } from './workspaces';

/** A connection that is kept open as long as somebody is signed in. */
const stream = (name: string, start: () => void, stop: () => void): UserService => ({
  name,
  start,
  // Stops first, so that the old loop does not go on beside the new one.
  reconnect: () => {
    stop();
    start();
  },
  stop,
});

/** In the order in which they start and end. */
export const USER_SERVICES: readonly UserService[] = [
  stream('User events', startUserEventStreamLoop, stopUserEventStreamLoop),
  stream('Desktop control', startDesktopControlStreamLoop, stopDesktopControlStreamLoop),
  sessionFollowing,
  // The sessions' sync begins it, once the agents are here.
  { name: 'Agent files', stop: stopAgentFileSync },
  {
    name: 'Local broker',
    prepare: startLocalBrokerInBackground,
    onAuthChange: refreshLocalBrokerUser,
    // Ends the broker only when the application quits. At any other end it keeps running, and a
    // change of user reaches it through `onAuthChange`.
    end: (isQuitting) => (isQuitting ? stopLocalBroker() : undefined),
  },
  workspaces,
  {
    name: 'WhatsApp bridges',
    prepare: cleanupOrphanedBridges,
    // Runs in the background, so a slow or failing bridge does not hold up the entries after it.
    start: (logPrefix) => inBackground(autoStartBridges(), `${logPrefix} WhatsApp bridge auto-start failed:`),
    end: stopAllWhatsAppBridges,
  },
  {
    name: 'WeChat bridges',
    prepare: cleanupOrphanedWeChatBridges,
    start: (logPrefix) => inBackground(autoStartWeChatBridges(), `${logPrefix} WeChat bridge auto-start failed:`),
    end: stopAllWeChatBridges,
  },
  backgroundAccess,
];
