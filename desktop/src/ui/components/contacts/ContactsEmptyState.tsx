/*
 * Shows the form for asking a new contact and, beneath it, what has become of the name asked last.
 * Only that name is kept here; whether it is waiting or accepted is read from the connections
 * store, so the message follows the store without being set by hand. A name found in neither list
 * shows no message.
 */
import { Users } from 'lucide-react';
import { useState } from 'react';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { MessageBox } from '../shared/MessageBox';
import { ConnectComposer } from './ConnectComposer';
import { choosePerson } from './choose-contact';
import { isSameUser, personName } from './person';

/** Where new contacts are asked. */
export function ContactsEmptyState() {
  const [askedName, setAskedName] = useState('');
  const isWaiting = useConnectionsStore(({ pendingSent }) =>
    pendingSent.some(({ username }) => isSameUser(username, askedName)),
  );
  // Acceptance wins when both lists hold the name, so the text already says the person is a
  // contact even if the sent request is still listed.
  const accepted = useConnectionsStore(({ connections }) =>
    connections.find(({ username }) => isSameUser(username, askedName)),
  );
  return (
    <section
      aria-label="New contact"
      className="start-grid flex min-w-0 flex-1 flex-col items-center overflow-y-auto px-6 pt-[14vh] pb-8"
    >
      <div className="flex w-full max-w-md flex-col items-center text-center text-balance">
        <Users size={28} strokeWidth={1.5} className="mb-3 shrink-0 text-accent" aria-hidden="true" />
        <h1 className="text-xl font-semibold text-ink-900">Add friends, partners, and colleagues</h1>
        <p className="mt-2 mb-6 text-ink-500">
          Connect with people you know and trust to see each other's shared agents and collaborate through AI.
        </p>
        <ConnectComposer onRequestSent={setAskedName} onAutoAccepted={choosePerson} />
        {(isWaiting || accepted) && (
          <MessageBox tone="success" className="mt-4 w-full text-left">
            {accepted
              ? `${personName(accepted)} is your contact now.`
              : `Your request was sent to @${askedName}. Until it is answered, it stands under Outgoing.`}
          </MessageBox>
        )}
      </div>
    </section>
  );
}
