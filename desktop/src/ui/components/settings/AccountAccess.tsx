/*
 * Offers signing out and asking for the account to be deleted, with the outcome of both shown
 * below the list. Signing out runs in the auth store, whose flag and error are only displayed
 * here. Deletion first opens a dialog, which posts the request and hands the server's reply up
 * before it closes. That reply then serves both as the success message and as the mark that the
 * request was made.
 */
import { useState } from 'react';
import { reportHandled } from '../../../shared/report-handled';
import { apiJson } from '../../services/api-client';
import { useAuthStore } from '../../store/useAuthStore';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { List, ListItem } from '../shared/List';
import { MessageBox } from '../shared/MessageBox';
import { SettingsSubsectionTitle } from '../shared/SettingsSubsectionTitle';

/** The ways out: for now, and for good. */
export function AccountAccess() {
  const isSigningOut = useAuthStore((state) => state.isSigningOut);
  const logoutError = useAuthStore((state) => state.logoutError);
  const logout = useAuthStore((state) => state.logout);
  const [isAsking, setAsking] = useState(false);
  // The server's message, empty until a request has succeeded. Once it has text, the button reads
  // Requested and stays disabled for as long as this component is mounted.
  const [answer, setAnswer] = useState('');
  return (
    <section className="flex flex-col">
      <SettingsSubsectionTitle>Account</SettingsSubsectionTitle>
      <List label="Account">
        <ListItem
          title="Sign out"
          end={
            <Button variant="secondary" size="sm" disabled={isSigningOut} onClick={() => void logout()}>
              {isSigningOut ? 'Signing out...' : 'Sign out'}
            </Button>
          }
        />
        <ListItem
          title="Delete account"
          end={
            <Button variant="destructive-ghost" size="sm" disabled={answer !== ''} onClick={() => setAsking(true)}>
              {answer ? 'Requested' : 'Delete'}
            </Button>
          }
        />
      </List>
      <div className="mt-3 flex flex-col gap-3 empty:hidden">
        {isSigningOut && (
          <MessageBox tone="info">
            Stopping local connections and revoking background access. This may take a few seconds.
          </MessageBox>
        )}
        {logoutError && <MessageBox tone="error">{logoutError}</MessageBox>}
        {answer && <MessageBox tone="success">{answer}</MessageBox>}
      </div>
      {isAsking && <DeletionDialog onClose={() => setAsking(false)} onRequested={setAnswer} />}
    </section>
  );
}

/**
 * Mounted only while the user is being asked, so each opening starts without the failure of an
 * earlier attempt. It sends nothing until the destructive button is pressed.
 */
function DeletionDialog({ onClose, onRequested }: { onClose: () => void; onRequested: (answer: string) => void }) {
  const [isSending, setSending] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const request = async () => {
    setSending(true);
    // Takes the old error away while the new attempt runs.
    setFailed(false);
    try {
      const reply = await apiJson<{ message?: string }>('/api/user/account-deletion-request', { method: 'POST' });
      // The reply goes up before the dialog closes, since closing unmounts the component that
      // holds it.
      onRequested(reply?.message ?? '');
      onClose();
    } catch (error) {
      reportHandled(error);
      setFailed(true);
      // Needed only after a failure, to enable the buttons for another try; success closes the
      // dialog instead.
      setSending(false);
    }
  };
  return (
    <Dialog
      open
      onClose={onClose}
      isBusy={isSending}
      title="Delete account?"
      description="This submits a request to delete your account and account data we are not legally required to retain."
      footer={
        <>
          <Button variant="secondary" disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={isSending} onClick={() => void request()}>
            {isSending ? 'Submitting...' : 'Request deletion'}
          </Button>
        </>
      }
    >
      {hasFailed && <MessageBox tone="error">We couldn't submit the deletion request. Please try again.</MessageBox>}
    </Dialog>
  );
}
