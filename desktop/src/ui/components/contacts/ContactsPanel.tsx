/*
 * Shows the contacts sidebar: a search field above three tabs for people, received requests and
 * sent requests. Mounting it loads the profile and the connections, and the tabs then draw from
 * the store. One search text serves all tabs, so switching keeps it. The button for a new contact
 * resets the panel, clears the chosen person and moves the focus to the page beside it.
 */
import { UserPlus } from 'lucide-react';
import { useDeferredValue, useEffect, useState } from 'react';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { MessageBox } from '../shared/MessageBox';
import { SearchField } from '../shared/SearchField';
import { Tabs } from '../shared/Tabs';
import { leaveSidebar } from '../sidebar/leave-sidebar';
import { ContactRequestCard, SentContactRequestCard } from './ContactRequestCard';
import { choosePerson } from './choose-contact';
import { PeopleList } from './PeopleList';

type ContactsTab = 'people' | 'requests' | 'sent';
/**
 * Maps each tab to the key under which the store keeps that list's failure, so only the open tab's
 * failure is shown: 'people' looks up failures.connections.
 */
const LISTS = { people: 'connections', requests: 'received', sent: 'sent' } as const;

/** The people whom the user knows, and who has asked whom. */
export function ContactsPanel() {
  const received = useConnectionsStore((state) => state.pendingReceived);
  const sent = useConnectionsStore((state) => state.pendingSent);
  const [tab, setTab] = useState<ContactsTab>('people');
  // When a request list has failed and is empty, only the error appears, since saying that there
  // are no requests would be unfounded. Requests already held stay visible below the error.
  const failure = useConnectionsStore(({ failures }) => failures[LISTS[tab]]);
  const [query, setQuery] = useState('');
  // The field shows each keystroke at once while the lists may filter a little later. Lowercasing
  // belongs here, because the lists compare against lowercased text: ' Ann ' arrives as 'ann'.
  const wanted = useDeferredValue(query.trim().toLowerCase());
  useFreshPeople();

  return (
    <section aria-label="Contacts" className="flex min-h-0 flex-1 flex-col gap-2 pt-2">
      <div className="flex items-center gap-1.5 px-2">
        <SearchField label="Search" value={query} onChange={setQuery} className="min-w-0 flex-1" />
        <Button
          variant="panel-solid"
          size="icon-lg"
          aria-label="New contact"
          title="New contact"
          data-app-guidance="contact-add"
          onClick={() => {
            setTab('people');
            setQuery('');
            choosePerson(null);
            leaveSidebar();
            // The focus waits for the next frame, because the state changes above have to be
            // rendered before the page's input can be found.
            requestAnimationFrame(focusUserName);
          }}
        >
          <UserPlus size={15} aria-hidden="true" />
        </Button>
      </div>
      <Tabs
        label="Contacts"
        className="min-h-0 flex-1 gap-2 [&>[role=tablist]]:flex-none [&>[role=tablist]]:px-2 [&_[role=tab]]:flex-1 [&_[role=tab]]:px-0.5 [&_[role=tab]]:text-sm [&>[role=tabpanel]]:flex [&>[role=tabpanel]]:flex-1 [&>[role=tabpanel]]:flex-col"
        current={tab}
        onChange={setTab}
        tabs={[
          { id: 'people', label: 'Contacts' },
          { id: 'requests', label: 'Requests', unread: received.length },
          { id: 'sent', label: 'Outgoing', unread: sent.length },
        ]}
      >
        {failure && (
          <MessageBox tone="error" className="mx-2 mb-2 text-sm">
            <p>This list could not be loaded. {failure}</p>
            <Button variant="link" size="none" onClick={() => void useConnectionsStore.getState().loadAll()}>
              Try again
            </Button>
          </MessageBox>
        )}
        {tab === 'people' && <PeopleList query={wanted} />}
        {tab === 'requests' && (!failure || received.length > 0) && (
          <Requests
            requests={received}
            query={wanted}
            empty="No existing requests. Any incoming contact request will appear here."
            noMatch="No requests found."
            Card={ContactRequestCard}
          />
        )}
        {tab === 'sent' && (!failure || sent.length > 0) && (
          <Requests
            requests={sent}
            query={wanted}
            empty="No sent requests. Any contact request you send will appear here."
            noMatch="No sent requests found."
            Card={SentContactRequestCard}
          />
        )}
      </Tabs>
    </section>
  );
}

/**
 * The label must match the one on the section in ContactsEmptyState. If they differ, or the page
 * is not there, nothing is focused and no error is thrown.
 */
const focusUserName = () => document.querySelector<HTMLElement>('section[aria-label="New contact"] input')?.focus();

function useFreshPeople(): void {
  useEffect(() => {
    void useProfileStore.getState().loadProfile();
    void useConnectionsStore.getState().loadAll();
  }, []);
}

/**
 * Derived from the store, so the type follows any change to the received requests.
 */
type Request = ReturnType<typeof useConnectionsStore.getState>['pendingReceived'][number];

/**
 * The card is passed in as a component, which lets the same list serve both directions.
 */
interface RequestsProps {
  requests: Request[];
  query: string;
  empty: string;
  noMatch: string;
  Card: (props: { request: Request }) => React.ReactNode;
}

/** Anybody may ask, and each card takes its time. */
const SHOWN_AT_ONCE = 50;

function Requests({ requests, query, empty, noMatch, Card }: RequestsProps) {
  // Grows by 50 with each press: of 120 matches, 50 are shown, then 100, then all 120, and the
  // button goes. A new query does not reset it while the list stays mounted.
  const [most, setMost] = useState(SHOWN_AT_ONCE);
  // The fields become one text, so a query can run across them: 'lee ann' finds Ann Lee with the
  // username ann7. An empty query matches every request.
  const found = requests.filter(({ display_name, username, message }) =>
    [display_name, username, message].filter(Boolean).join(' ').toLowerCase().includes(query),
  );
  // Tells a list that holds nothing from one in which the search found nothing.
  if (found.length === 0) return <EmptyState title={requests.length ? noMatch : empty} />;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: who has answered one goes on from the list, not on the next answer
    <ul aria-label="Requests" tabIndex={0} className="min-h-0 flex-1 space-y-2 overflow-y-auto px-2 pb-3">
      {found.slice(0, most).map((request) => (
        <li key={request.id}>
          <Card request={request} />
        </li>
      ))}
      {found.length > most && (
        <li>
          <Button variant="text" className="w-full" onClick={() => setMost(most + SHOWN_AT_ONCE)}>
            Show more of {found.length} requests
          </Button>
        </li>
      )}
    </ul>
  );
}
