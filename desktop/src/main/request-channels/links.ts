/*
 * Answers the page's requests about pending session links and the address to return to after
 * billing.
 */
import { clearPendingSessionOpen, getPendingSessionOpen, resolveSessionLink } from '../libs/kavu-links';
import { getLocalBrokerBillingReturnUrl } from '../libs/local-broker';
import { whenLocalBrokerStarted } from '../local-broker-start';
import { register } from './register';

export function registerLinkChannels(): void {
  register({
    'session-link:getPending': getPendingSessionOpen,
    'session-link:resolve': resolveSessionLink,
    'session-link:clearPending': clearPendingSessionOpen,
    'billing:getReturnUrl': async () => {
      // The address comes from the local broker, so it is asked for only after the broker's start
      // has been awaited.
      await whenLocalBrokerStarted();
      return getLocalBrokerBillingReturnUrl();
    },
  });
}
