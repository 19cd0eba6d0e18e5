/*
 * Turns the status and push_status of a message into one of three delivery states, and shows that
 * state as a small icon with a spoken label.
 */
import { Check, CheckCheck, Clock3 } from 'lucide-react';
import type { A2AMessage } from '../../../shared/a2a-records';

export type MessageDeliveryState = 'sending' | 'sent' | 'delivered';

export function messageDeliveryState({ status, push_status }: A2AMessage): MessageDeliveryState {
  // Checked first, so a queued message counts as sending even if its push_status is already
  // delivered.
  if (status === 'sending' || status === 'queued') return 'sending';
  return push_status === 'delivered' ? 'delivered' : 'sent';
}

const looks = {
  sending: { Icon: Clock3, label: 'Sending' },
  sent: { Icon: Check, label: 'Sent' },
  delivered: { Icon: CheckCheck, label: 'Delivered' },
};

export function DeliveryStateIcon({ state }: { state: MessageDeliveryState }) {
  const { Icon, label } = looks[state];
  return (
    <span role="img" aria-label={label} title={label}>
      <Icon size={13} strokeWidth={2.25} aria-hidden="true" />
    </span>
  );
}
