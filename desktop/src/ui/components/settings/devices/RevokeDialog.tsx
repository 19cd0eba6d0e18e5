/*
 * Asks before a device loses its access, then revokes it. Another device is followed by a reload
 * of the list and the closing of the dialog; for this one the sign-out comes instead. A failure on
 * either way is shown in the dialog, which can then be tried again.
 */
import { useState } from 'react';
import { errorText } from '../../../../shared/error-text';
import { reportHandled } from '../../../../shared/report-handled';
import { useAuthStore } from '../../../store/useAuthStore';
import { Button } from '../../shared/Button';
import { Dialog } from '../../shared/Dialog';
import { MessageBox } from '../../shared/MessageBox';
import { revocationOf, revokeDevice, type UserDevice } from './user-device';

interface RevokeDialogProps {
  device: UserDevice;
  onClose: () => void;
  onRevoked: () => void;
}

/** Takes a device's access to the account away; this very device signs out with it. */
export function RevokeDialog({ device, onClose, onRevoked }: RevokeDialogProps) {
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState('');
  const { action, title, text } = revocationOf(device);
  const revoke = async () => {
    setBusy(true);
    setFailure('');
    try {
      await revokeDevice(device);
      if (device.is_current) {
        // Runs after the revocation, which is a request to the account and has to go out before
        // the sign-out. A failed sign-out is found in the store, so it is thrown here to reach the
        // same message as other errors.
        await useAuthStore.getState().logout();
        const { logoutError } = useAuthStore.getState();
        if (logoutError) throw new Error(logoutError);
        return;
      }
      onRevoked();
      onClose();
    } catch (error) {
      reportHandled(error);
      setFailure(errorText(error, `Could not ${action.toLowerCase()}.`));
      // Released only on failure; after a success the buttons stay disabled, so nothing is sent
      // twice.
      setBusy(false);
    }
  };
  return (
    <Dialog
      open
      onClose={onClose}
      isBusy={isBusy}
      title={title}
      description={text}
      footer={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={isBusy} onClick={() => void revoke()}>
            {isBusy ? 'Working…' : action}
          </Button>
        </>
      }
    >
      {failure && <MessageBox tone="error">{failure}</MessageBox>}
    </Dialog>
  );
}
