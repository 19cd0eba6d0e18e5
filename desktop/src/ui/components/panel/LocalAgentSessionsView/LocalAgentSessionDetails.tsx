/*
 * Lists what is known of one session as a grid of labels and values. The machine is looked up in
 * the app store by the session's workspace id; where no workspace matches it is undefined, and
 * `localAgentInfoRows` leaves that row out.
 */
import { Fragment } from 'react';
import { useAppStore } from '../../../store/useAppStore';
import type { LocalAgentSession } from '../../../store/usePanelStore/types';
import { localAgentInfoRows } from './display-rules';

export function LocalAgentSessionDetails({ session }: { session: LocalAgentSession }) {
  const machine = useAppStore(
    ({ workspaces }) => workspaces.find(({ workspaceId }) => workspaceId === session.workspace)?.machine,
  );
  return (
    <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1 px-4 py-2 text-sm">
      {localAgentInfoRows(session, machine).map(([label, value]) => (
        <Fragment key={label}>
          <dt className="text-ink-500">{label}</dt>
          <dd className="break-all text-ink-800 select-text">{value}</dd>
        </Fragment>
      ))}
    </dl>
  );
}
