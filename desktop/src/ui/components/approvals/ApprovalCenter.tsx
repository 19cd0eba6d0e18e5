/*
 * Shows pending requests in one dialog and passes the user's choices up through callbacks. The
 * selected id and the number of requests decide between a single request, the list and a notice
 * that there is nothing to decide. A single request is handed to the sheet for its kind, whose
 * answer comes back through `onDecision` together with the request. The selection belongs to the
 * parent, so choosing a row or going back only calls `onSelect`.
 */
import { ArrowLeft } from 'lucide-react';
import type { PendingSystemRequest } from '../../../shared/types';
import { approvalRequestTitle } from '../../lib/system-requests';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { EmptyState } from '../shared/EmptyState';
import { LocalAgentApprovalDialog } from './LocalAgentApprovalDialog';
import { RequestIcon } from './RequestIcon';
import { useFirstFocus } from './useFirstFocus';
import { WalletActionDialog } from './WalletActionDialog';

interface ApprovalCenterProps {
  open: boolean;
  permissions: PendingSystemRequest[];
  /**
   * Null shows the list if there are several requests, or the only request if there is one.
   */
  selectedId: string | null;
  /** A decision is being sent. */
  acting: boolean;
  loading?: boolean;
  /**
   * Handed to the sheet of the shown request; the list and the empty notice don't display it.
   */
  error: string;
  username?: string | null;
  onClose: () => void;
  /**
   * Null leads back to the list.
   */
  onSelect: (requestId: string | null) => void;
  /**
   * For a wallet request `allow` is always true, as its sheet only offers to continue.
   */
  onDecision: (request: PendingSystemRequest, allow: boolean) => void;
  /** Given where the list could not be loaded. */
  onRetry?: () => void;
}

/** The requests that wait for the user: one at a time with its decision, or the list to choose from. */
export function ApprovalCenter(props: ApprovalCenterProps) {
  const { open, permissions, selectedId, acting, error, username, onClose, onSelect, onDecision } = props;
  const isMany = permissions.length > 1;
  // A selected id that is no longer among the requests finds nothing, even if others are waiting,
  // and leads to the "Request unavailable" notice. Without a selection, a lone request is shown
  // directly, while two or more leave this undefined for the list.
  const shown = selectedId ? permissions.find(({ id }) => id === selectedId) : isMany ? undefined : permissions[0];
  const isList = isMany && !selectedId;
  // Both sheets are keyed by request id, so that state such as the last pressed button starts anew
  // with the next request.
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title="Approvals"
      description={isList && `${permissions.length} requests need your attention`}
      hideTitle={!isList}
      closeLabel="Close approvals"
      className="max-h-[calc(100dvh-3rem)] max-w-[460px] low:max-h-none"
    >
      {shown && isMany && (
        <Button
          variant="ghost"
          size="sm"
          disabled={acting}
          onClick={() => onSelect(null)}
          className="-mt-1 -ml-2 shrink-0 self-start px-2"
        >
          <ArrowLeft size={14} aria-hidden="true" />
          All approvals
        </Button>
      )}
      {shown?.kind === 'local_agent_connection' && (
        <LocalAgentApprovalDialog
          key={shown.id}
          permission={shown}
          acting={acting}
          error={error}
          username={username}
          pendingCount={permissions.length}
          onDecision={(allow) => onDecision(shown, allow)}
        />
      )}
      {shown?.kind === 'wallet_user_action' && (
        <WalletActionDialog
          key={shown.id}
          permission={shown}
          acting={acting}
          error={error}
          onContinue={() => onDecision(shown, true)}
        />
      )}
      {isList && <RequestList permissions={permissions} onSelect={onSelect} />}
      {!shown && !isList && <NothingToDecide {...props} />}
    </Dialog>
  );
}

function RequestList({ permissions, onSelect }: Pick<ApprovalCenterProps, 'permissions' | 'onSelect'>) {
  // Only the first row receives this ref, since `index` is 0 there and counts as false.
  const first = useFirstFocus();
  return (
    <ul className="-mx-3 -mb-2 flex min-h-0 flex-col gap-0.5 overflow-y-auto px-1 pb-1">
      {permissions.map((request, index) => (
        <li key={request.id}>
          <button
            ref={index ? undefined : first}
            type="button"
            onClick={() => onSelect(request.id)}
            className="flex w-full items-center gap-3 rounded-lg px-2 py-2 text-left -outline-offset-2 hover:bg-ink-900/5"
          >
            <RequestIcon kind={request.kind} />
            <span className="flex min-w-0 flex-col">
              <span className="truncate font-medium text-ink-900">{approvalRequestTitle(request)}</span>
              <span className="text-sm text-ink-500">
                {request.kind === 'wallet_user_action' ? 'Payment setup' : 'Agent connection'}
              </span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  );
}

function NothingToDecide({ loading, selectedId, onRetry }: ApprovalCenterProps) {
  // The order matters: loading hides an earlier failure, and a failure comes before "Request
  // unavailable", because a list that didn't load can't tell whether the request is gone.
  const [title, text] = loading
    ? ['Loading requests...', 'Please wait a moment.']
    : onRetry
      ? ['Requests could not be loaded', 'Check your connection and try again.']
      : selectedId
        ? [
            'Request unavailable',
            "This request is no longer pending or isn't available for this Kavu account. You can check its status in your browser.",
          ]
        : ['You are all caught up', 'System notifications and pending approvals will appear here.'];
  // No retry is offered during loading, even if `onRetry` is given.
  const retry = !loading && onRetry && (
    <Button variant="secondary" onClick={onRetry}>
      Try again
    </Button>
  );
  return <EmptyState title={title} text={text} action={retry} />;
}
