/*
 * Passes the approvals store's state to ApprovalCenter and hands the store's own actions back as
 * callbacks, so nothing is kept here. A non-null `decidingId` means that an answer is under way,
 * and `onRetry` is given only while `loadFailed` is set.
 */
import { useApprovalsStore } from '../../store/useApprovalsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { ApprovalCenter } from './ApprovalCenter';

/** What the system asks of the user, over the main layout. */
export function SystemRequests() {
  const { requests, isOpen, selectedId, decidingId, loading, loadFailed, error, ...actions } = useApprovalsStore();
  const username = useProfileStore(({ profile }) => profile?.username);
  return (
    <ApprovalCenter
      open={isOpen}
      permissions={requests}
      selectedId={selectedId}
      acting={decidingId !== null}
      loading={loading}
      error={error}
      username={username}
      onClose={actions.close}
      onSelect={actions.select}
      onDecision={actions.decide}
      onRetry={loadFailed ? actions.reload : undefined}
    />
  );
}
