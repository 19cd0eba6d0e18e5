/*
 * Draws a round badge with a credit card for `wallet_user_action` and a plug for any other kind;
 * the icon is hidden from screen readers.
 */
import { CreditCard, Plug } from 'lucide-react';
import type { PendingSystemRequest } from '../../../shared/types';

/** Tells the kinds of requests apart at a glance. */
export function RequestIcon({ kind }: { kind: PendingSystemRequest['kind'] }) {
  const Icon = kind === 'wallet_user_action' ? CreditCard : Plug;
  return (
    <span className="flex size-8 shrink-0 items-center justify-center rounded-full bg-accent/10 text-accent">
      <Icon size={16} aria-hidden="true" />
    </span>
  );
}
