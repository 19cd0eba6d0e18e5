/*
 * Draws the cards for connection requests: received ones with Accept and Decline, sent ones
 * without buttons. Both use the same sheet for the person and the message, and the received card
 * adds its error and buttons as children. An answer goes to the connections store, and a failure
 * is shown inside the card.
 */
import { type ReactNode, useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { announce } from '../../lib/announce';
import { type ConnectionRequest, useConnectionsStore } from '../../store/useConnectionsStore';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { CollapsibleText } from '../shared/CollapsibleText';
import { meetPerson } from './choose-contact';
import { personName } from './person';

interface RequestCardProps {
  request: ConnectionRequest;
}

/** Somebody asks to connect. */
export function ContactRequestCard({ request }: RequestCardProps) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const name = personName(request);

  // The buttons are enabled again only when something throws. After any other outcome they stay
  // disabled, so this card does not send a second answer.
  const decide = async (decision: 'accept' | 'decline') => {
    setBusy(true);
    setError('');
    try {
      const { accept, decline } = useConnectionsStore.getState();
      if (decision === 'decline') {
        await decline(request.id);
        return announce('Declined.');
      }
      const accepted = await accept(request.id);
      // Accepting can end without a result; then nothing is announced and no person is opened.
      if (!accepted) return;
      announce(`${name} is your contact now.`);
      // The success is announced first, but the person is opened only once this second promise has
      // settled. Opening earlier could come before the wait that accept hands back is over.
      await accepted.listed;
      meetPerson(request.username);
    } catch (failure) {
      reportHandled(failure);
      setError(errorText(failure, 'Your answer could not be sent.'));
      // Busy is lifted together with showing the error, so the user can try again; the next
      // attempt clears the error first.
      setBusy(false);
    }
  };

  return (
    <RequestSheet request={request} usual="Would like to connect.">
      {error && (
        <p role="alert" className="text-sm wrap-anywhere text-error">
          {error}
        </p>
      )}
      <div className="flex gap-2">
        <Button size="sm" disabled={isBusy} onClick={() => void decide('accept')} aria-label={`Accept ${name}`}>
          Accept
        </Button>
        <Button
          size="sm"
          variant="secondary"
          disabled={isBusy}
          onClick={() => void decide('decline')}
          aria-label={`Decline ${name}`}
        >
          Decline
        </Button>
      </div>
    </RequestSheet>
  );
}

/** The user waits for somebody's answer. */
export const SentContactRequestCard = ({ request }: RequestCardProps) => (
  <RequestSheet request={request} usual="Request sent." />
);

function RequestSheet({ request, usual, children }: RequestCardProps & { usual: string; children?: ReactNode }) {
  // A request without a message shows the usual sentence in its place. The avatar's own label is
  // left empty because the name stands beside it as text.
  const { username, avatar_url: avatarUrl, message } = request;
  const name = personName(request);
  return (
    <article aria-label={name} className="space-y-2 rounded-lg border border-line bg-panel-card p-3">
      <div className="flex min-w-0 items-center gap-2.5">
        <AgentAvatar avatarUrl={avatarUrl} name={request.display_name || username} size={30} label="" />
        <div className="min-w-0">
          <p className="truncate font-medium text-ink-800">{name}</p>
          <p className="truncate text-sm text-ink-500">@{username}</p>
        </div>
      </div>
      <CollapsibleText text={message || usual} maxLines={3} className="text-sm wrap-anywhere text-ink-600" />
      {children}
    </article>
  );
}
