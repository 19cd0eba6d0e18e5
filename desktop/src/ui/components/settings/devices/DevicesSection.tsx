/*
 * Lists what is connected to the account and opens the dialogs that revoke access or set
 * permissions. One reading holds the list, and its `reload` is handed to the bridge settings and
 * the revoke dialog, so that a change made in either shows up in the table. Which dialog is open
 * is told by the device held in state, with null for none.
 */
import { useState } from 'react';
import { formatCount } from '../../../lib/format';
import { useReading } from '../../../lib/useReading';
import { Button } from '../../shared/Button';
import { Dialog } from '../../shared/Dialog';
import { EmptyState } from '../../shared/EmptyState';
import { Loaded } from '../../shared/Loaded';
import { Table } from '../../shared/Table';
import { Chip } from '../../sidebar/Chip';
import { BackgroundBridgeSettings } from '../BackgroundBridgeSettings';
import { SettingsPageHeader } from '../SettingsPageHeader';
import { MCPConnectionPermissions } from './MCPConnectionPermissions';
import { RevokeDialog } from './RevokeDialog';
import {
  deviceDetails,
  deviceLocation,
  fetchDevices,
  formatDeviceTime,
  revocationOf,
  type UserDevice,
} from './user-device';

/**
 * The order has to match that of `cellsOf`, which fills the columns by position. The last one has
 * no title because it holds the buttons.
 */
const COLUMNS = ['Connection', 'Location', 'Connected', 'Last active', ''].map((title) => ({ title }));

/** All that has access to the account, and the ways to take it back. */
export function DevicesSection() {
  // The list is not edited locally: after a revocation it is fetched again, so the table shows
  // what the service has.
  const devices = useReading(fetchDevices, 'Could not load devices.');
  // Holds the whole device and not just its id, as the dialog takes its wording and the path to
  // delete from it.
  const [revoked, setRevoked] = useState<UserDevice | null>(null);
  const [permitted, setPermitted] = useState<UserDevice | null>(null);

  // Permissions are offered for OAuth connections alone. The name of the second button comes from
  // `revocationOf`, which the dialog uses too, so both say "Disconnect" or "Sign out" for the same
  // device. The labels add the connection's name, since the visible words repeat from row to row.
  const cellsOf = (device: UserDevice) => [
    <Connection key="connection" device={device} />,
    deviceLocation(device),
    <DeviceTime key="connected" time={device.connected_at} />,
    <DeviceTime key="active" time={device.last_active_at} />,
    <div key="actions" className="flex flex-col items-end gap-1">
      {device.kind === 'oauth_connection' && (
        <Button
          variant="ghost"
          size="sm"
          aria-label={`Permissions of ${device.connection}`}
          onClick={() => setPermitted(device)}
        >
          Permissions
        </Button>
      )}
      <Button
        variant="destructive-ghost"
        size="sm"
        aria-label={`${revocationOf(device).action} ${device.connection}`}
        onClick={() => setRevoked(device)}
      >
        {revocationOf(device).action}
      </Button>
    </div>,
  ];

  // The bridge settings stand outside `Loaded`, so they are drawn whatever the state of the list.
  // The permissions dialog needs no reload, as the table shows none of what it changes.
  return (
    <>
      <SettingsPageHeader title="Devices" description="Manage devices and apps connected to your Kavu account." />
      <BackgroundBridgeSettings onChange={devices.reload} />
      <div>
        <Loaded reading={devices} loading="Loading devices…" failed="Could not load devices">
          {(list) =>
            list.length ? (
              <Table
                label="Connected devices"
                columns={COLUMNS}
                rows={list}
                keyOf={({ id }) => id}
                cellsOf={cellsOf}
                className="min-w-140"
              />
            ) : (
              <EmptyState title="No connected devices." />
            )
          }
        </Loaded>
      </div>
      {revoked && <RevokeDialog device={revoked} onClose={() => setRevoked(null)} onRevoked={devices.reload} />}
      {permitted && (
        <Dialog
          open
          onClose={() => setPermitted(null)}
          size="md"
          title={`${permitted.connection} permissions`}
          description="Choose what this assistant can do on your behalf."
        >
          <MCPConnectionPermissions deviceId={permitted.id} />
        </Dialog>
      )}
    </>
  );
}

/**
 * Kept on one line, so a narrow table doesn't break a date in two.
 */
const DeviceTime = ({ time }: { time: string }) => <span className="whitespace-nowrap">{formatDeviceTime(time)}</span>;

/**
 * The lines below the name appear only when there is something to say. The number of sessions is
 * given just for the entry that stands for older sign-ins, and a missing number counts as 0.
 */
function Connection({ device }: { device: UserDevice }) {
  const details = deviceDetails(device);
  return (
    <span className="flex min-w-28 flex-col items-start gap-0.5">
      <span className="font-medium wrap-anywhere text-ink-800">{device.connection}</span>
      {details && <span className="text-ink-500">{details}</span>}
      {device.kind === 'legacy_sessions' && (
        <span className="text-ink-500">{formatCount(device.session_count ?? 0, 'session')}</span>
      )}
      {device.is_current && <Chip className="bg-accent/12 text-accent">This device</Chip>}
    </span>
  );
}
