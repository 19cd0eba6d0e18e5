/*
 * Shows a one-line bar while requests are pending in the approvals store. Its wide button calls
 * the store's `open`, and the X remembers in local state the ids that were pending at that moment.
 * Each render compares the current list with those ids, which is how the bar knows whether to stay
 * hidden.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import type { PendingSystemRequest } from '../../../shared/types';
import { WALLET_TEXT, WALLET_TITLE } from '../../lib/system-requests';
import { useApprovalsStore } from '../../store/useApprovalsStore';
import { Button } from '../shared/Button';
import { handFocusToNeighbour } from '../shared/focus-handover';

function noticeOf(permissions: PendingSystemRequest[], first: PendingSystemRequest): { title: string; text: string } {
  // With several requests only their count is shown: three give "3 system requests", whatever the
  // first one says about itself.
  if (permissions.length > 1) {
    return { title: `${permissions.length} system requests`, text: 'Review pending system requests.' };
  }
  return first.kind === 'wallet_user_action'
    ? { title: first.tool_input.title ?? WALLET_TITLE, text: first.description ?? WALLET_TEXT }
    : {
        title: 'Agent connection requested',
        text: first.description ?? 'A local session wants to connect to a Kavu agent.',
      };
}

/**
 * Has a line of its own above the page while the system waits for the user, and takes neither the focus nor the keys.
 * Put away it comes back with the next request; the rail goes on counting them.
 */
export function SystemRequestsNotice() {
  const requests = useApprovalsStore((state) => state.requests);
  // Survives while the bar is hidden, because returning null does not unmount the component. Each
  // press of the X replaces the whole list, so ids of answered requests don't pile up.
  const [putAway, setPutAway] = useState<string[]>([]);
  const [first] = requests;
  // With a and b put away, answering a leaves b, still hidden; when c arrives, one id is new and
  // the bar returns, counting both.
  if (!first || requests.every(({ id }) => putAway.includes(id))) return null;
  const { title, text } = noticeOf(requests, first);
  return (
    <div
      ref={handFocusToNeighbour}
      role="alert"
      className="flex shrink-0 items-center gap-2 border-b border-line bg-accent/5 pr-2 pl-4"
    >
      <button
        type="button"
        aria-label={`${title}. Review requests`}
        onClick={() => useApprovalsStore.getState().open()}
        className="group flex min-w-0 flex-1 items-center gap-2 py-1.5 text-left -outline-offset-2"
      >
        <span className="max-w-full shrink-0 truncate font-medium text-ink-900">{title}</span>
        <span className="min-w-0 truncate text-ink-600">{text}</span>
        <span className="ml-auto shrink-0 pl-2 font-medium text-accent group-hover:text-accent-hover">Review</span>
      </button>
      <Button
        variant="ghost"
        size="icon"
        aria-label="Put the notice away"
        onClick={() => setPutAway(requests.map(({ id }) => id))}
      >
        <X size={14} aria-hidden="true" />
      </Button>
    </div>
  );
}
