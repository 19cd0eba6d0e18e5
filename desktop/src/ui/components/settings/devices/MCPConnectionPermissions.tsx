/*
 * Reads the permissions of one connection and saves each switch as soon as it is turned. The first
 * state comes from the reading, and after a save the service's reply takes its place. Only one
 * save runs at a time, because each reply holds the full set and a late one could otherwise put
 * back older values.
 */
import { useCallback, useState } from 'react';
import {
  MCP_PERMISSION_OPTIONS,
  type McpPermissionKey,
  mcpPermissionsPath,
} from '../../../../shared/mcp-connection-permissions';
import { reportHandled } from '../../../../shared/report-handled';
import { useReading } from '../../../lib/useReading';
import { useSaveStatus } from '../../../lib/useSaveStatus';
import { apiJson, jsonRequest } from '../../../services/api-client';
import { Loaded } from '../../shared/Loaded';
import { MessageBox } from '../../shared/MessageBox';
import { SaveWord } from '../../shared/SaveWord';
import { SwitchRow } from '../../shared/SwitchRow';

type ConnectionPermissions = Record<McpPermissionKey, boolean>;

/** What an assistant from outside may do for the user; the device id is that of its connection. */
export function MCPConnectionPermissions({ deviceId }: { deviceId: string }) {
  const path = mcpPermissionsPath(deviceId);
  // The function changes only with the path, so re-renders while saving don't give `useReading` a
  // new one.
  const reading = useReading(
    useCallback((signal: AbortSignal) => apiJson<ConnectionPermissions>(path, { signal }), [path]),
  );
  // Undefined until the first save succeeds; from then on it goes before what was read.
  const [changed, setChanged] = useState<ConnectionPermissions>();
  const { stateOf, hasFailed, save } = useSaveStatus<McpPermissionKey>();
  const isSaving = MCP_PERMISSION_OPTIONS.some(({ key }) => stateOf(key) === 'saving');

  // Answers whether it was saved instead of throwing. On failure `changed` is left alone, so the
  // switch keeps showing the last state that the service confirmed.
  const change = async (permission: McpPermissionKey, enabled: boolean): Promise<boolean> => {
    try {
      setChanged(await apiJson(path, jsonRequest('PATCH', { permission, enabled })));
      return true;
    } catch (error) {
      reportHandled(error);
      return false;
    }
  };

  return (
    <>
      <Loaded
        reading={{ ...reading, value: changed ?? reading.value }}
        loading="Loading permissions..."
        failed="Could not load permissions"
      >
        {(permissions) => (
          <div className="flex flex-col gap-4">
            {MCP_PERMISSION_OPTIONS.map(({ key, title, description }) => (
              <SwitchRow
                key={key}
                label={title}
                description={description}
                checked={permissions[key]}
                disabled={isSaving && stateOf(key) !== 'saving'}
                status={<SaveWord state={stateOf(key)} />}
                onChange={(isOn) => {
                  // The switch being saved is not disabled, unlike the others, so a second click
                  // on it can still arrive here and has to be ignored.
                  if (!isSaving) void save(key, () => change(key, isOn));
                }}
              />
            ))}
          </div>
        )}
      </Loaded>
      {hasFailed && <MessageBox tone="error">Could not save this permission. Please try again.</MessageBox>}
      <p className="text-sm text-pretty text-ink-500">
        These settings apply to this connection only. When disabled, approval requests require your action in the Kavu
        desktop or mobile app.
      </p>
    </>
  );
}
