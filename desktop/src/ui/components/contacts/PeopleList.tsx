/*
 * Lists the user's contacts with the user among them, sorted by name and narrowed by the query. A
 * click chooses the person, and the menu of a connected person leads to a dialog that removes the
 * connection. The list keeps which menu is open and which connection is about to be removed, while
 * the dialog keeps its own progress and error. The removal goes through the connections store,
 * from which the list is drawn again.
 */
import { Unlink } from 'lucide-react';
import { useMemo, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { announce } from '../../lib/announce';
import { type Connection, useConnectionsStore } from '../../store/useConnectionsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { EmptyState } from '../shared/EmptyState';
import { MenuItem } from '../shared/Menu';
import { MessageBox } from '../shared/MessageBox';
import { Chip } from '../sidebar/Chip';
import { ListRow } from '../sidebar/ListRow';
import { RowWindow } from '../sidebar/RowWindow';
import { choosePerson } from './choose-contact';
import { isSameUser, personName } from './person';

const ROW_HEIGHT = 52;

/** The user's own entry stands among the others, and has no connection. */
interface Entry {
  username: string;
  name: string;
  avatarUrl?: string | null;
  /**
   * Its absence marks the user's own entry, which then gets the "You" chip, no menu, and its
   * username as the row's key.
   */
  connection?: Connection;
}

export function PeopleList({ query }: { query: string }) {
  const connections = useConnectionsStore((state) => state.connections);
  const isIncomplete = useConnectionsStore(({ failures }) => Boolean(failures.connections));
  const selected = useConnectionsStore((state) => state.selectedUsername);
  const profile = useProfileStore((state) => state.profile);
  const [openMenu, setOpenMenu] = useState<string | null>(null);
  // Holds the connection itself and not just its id, so the dialog does not depend on finding it
  // in the store while the removal runs.
  const [leaving, setLeaving] = useState<Connection | null>(null);

  // Building and sorting depend only on the connections and the profile; typing a query repeats
  // just the filter below.
  const people = useMemo(() => {
    // Without a loaded profile that has a username, the user's own entry is left out.
    const own: Entry[] = profile?.username
      ? [{ username: profile.username, name: profile.display_name || profile.username, avatarUrl: profile.avatar_url }]
      : [];
    const others = connections.map((connection) => ({
      username: connection.username,
      name: personName(connection),
      avatarUrl: connection.avatar_url,
      connection,
    }));
    return [...own, ...others].toSorted((a, b) => sortKey(a).localeCompare(sortKey(b)));
  }, [connections, profile]);
  const found = people.filter(({ name, username }) => `${name} @${username}`.toLowerCase().includes(query));

  // After a failed load, nobody to show does not mean no contacts. ContactsPanel already shows the
  // error above, so this stays blank instead of contradicting it.
  if (people.length === 0 && isIncomplete) return null;
  if (found.length === 0) return <EmptyState title={people.length ? 'No contacts found.' : 'No contacts yet.'} />;
  return (
    <>
      <RowWindow
        items={found}
        keyOf={({ username, connection }) => connection?.id ?? username}
        rowHeight={ROW_HEIGHT}
        label="Contacts"
        topKey={query}
        currentKey={selected}
      >
        {({ username, name, avatarUrl, connection }, isTabStop) => (
          <ListRow
            avatar={<AgentAvatar avatarUrl={avatarUrl} name={name} size={30} label="" />}
            preview={`@${username}`}
            isActive={isSameUser(username, selected)}
            isTabStop={isTabStop}
            onSelect={() => choosePerson(username)}
            menu={
              connection && {
                label: `More options for ${name}`,
                open: openMenu === connection.id,
                // A single id is kept for the whole list, so opening one row's menu closes that of
                // another.
                onOpenChange: (isOpen) => setOpenMenu(isOpen ? connection.id : null),
                items: (
                  <MenuItem
                    destructive
                    icon={<Unlink size={14} aria-hidden="true" />}
                    onSelect={() => setLeaving(connection)}
                  >
                    Disconnect
                  </MenuItem>
                ),
              }
            }
          >
            <span className="min-w-0 flex-1 truncate font-medium">{name}</span>
            {!connection && <Chip>You</Chip>}
          </ListRow>
        )}
      </RowWindow>
      {leaving && <DisconnectDialog key={leaving.id} connection={leaving} onClose={() => setLeaving(null)} />}
    </>
  );
}

const sortKey = ({ name }: Entry): string => name.replace(/^@/, '').toLowerCase();

function DisconnectDialog({ connection, onClose }: { connection: Connection; onClose: () => void }) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');

  // The connection is removed first, and only then are the selection cleared and the dialog
  // closed. A failure skips both and leaves the dialog open with its error and working buttons.
  const disconnect = async () => {
    setBusy(true);
    setError('');
    try {
      await useConnectionsStore.getState().remove(connection.id);
      announce('Disconnected.');
      // Reads the selection after the wait, so a person chosen in the meantime stays chosen. Only
      // the page of the person just removed is left.
      if (isSameUser(useConnectionsStore.getState().selectedUsername, connection.username)) choosePerson(null);
      onClose();
    } catch (failure) {
      reportHandled(failure);
      setError(errorText(failure, 'The connection could not be removed.'));
      // Needed on failure only; after a success onClose takes the dialog away, busy state
      // included.
      setBusy(false);
    }
  };

  return (
    <Dialog
      open
      isBusy={isBusy}
      onClose={onClose}
      title="Disconnect from this contact?"
      description="This removes the connection for both of you. They will also no longer see you in their Contacts."
      footer={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={isBusy} onClick={() => void disconnect()}>
            Disconnect
          </Button>
        </>
      }
    >
      {error && <MessageBox tone="error">{error}</MessageBox>}
    </Dialog>
  );
}
