/*
 * Gathers what was lately exchanged with one agent and draws it as a list of rows.
 * RecentConversations reads A2A conversations and sessions from two stores, turns both into the
 * same record, and hands the newest of them to RecentList, which reads no list itself but starts
 * the loading of conversations. When the store fills, the memo runs again and the list follows.
 * Each record carries its kind, by which a row later finds its icon, its word and the way to open
 * it.
 */
import { FolderKanban, MessageCircle } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { showConversation } from '../a2a/compose-target';
import { describeConversation } from '../a2a/conversation-list';
import { openLinkedThread } from '../a2a/open-profile';
import { getSenderName } from '../a2a/parties';
import { useCurrentUser } from '../a2a/useCurrentUser';
import { EmptyState } from '../shared/EmptyState';
import { List, ListItem } from '../shared/List';
import { isConversationOf } from './conversations-with';
import { ProfileSection } from './profile-parts';
import { formatRelativeShort } from './relative-short';

/**
 * Counts both kinds together, not ten of each.
 */
const SHOWN = 10;

export interface RecentConversation {
  id: string;
  kind: 'a2a' | 'session';
  title: string;
  detail: string;
  /** In milliseconds; 0 where it isn't known. */
  time: number;
}

interface RecentConversationsProps {
  address: string;
  slug: string;
  isOwn: boolean;
}

/** What the user and an agent have talked about lately; with an own agent also in its sessions. */
export function RecentConversations({ address, slug, isOwn }: RecentConversationsProps) {
  const conversations = useA2AStore((state) => state.conversations);
  const sessions = useAppStore((state) => state.sessions);
  const currentUser = useCurrentUser();
  // The stores are read whole and filtered here, because a selector that filtered would give a new
  // array on each call.
  const recent = useMemo(() => {
    // Date.parse gives NaN for a time it can't read, and NaN would upset the sort below. With 0
    // instead, such an entry goes to the end and its row shows no age.
    const messages = conversations
      .filter((conversation) => isConversationOf(conversation, address, isOwn, slug))
      .map(
        (conversation): RecentConversation => ({
          id: conversation.id,
          kind: 'a2a',
          title: describeConversation(conversation, currentUser).title,
          detail: conversation.agent_name || conversation.agent_slug || getSenderName(conversation),
          time: Date.parse(conversation.updated_at) || 0,
        }),
      );
    // Sessions are matched by slug alone, and another person's agent may have the same slug as an
    // own one. Without the check of isOwn the user's own sessions would turn up on that other
    // profile.
    const own = isOwn ? Object.values(sessions).filter(({ agentSlug }) => agentSlug === slug) : [];
    const worked = own.map(
      (session): RecentConversation => ({
        id: session.id,
        kind: 'session',
        title: session.title || 'Untitled session',
        detail: 'you',
        time: session.updatedAt || session.createdAt || 0,
      }),
    );
    // The cut comes after the merge and the sort: of 8 conversations and 7 sessions the 10 newest
    // of all 15 stay, whichever kind they are. Entries of equal time keep their order,
    // conversations first.
    return [...messages, ...worked].toSorted((a, b) => b.time - a.time).slice(0, SHOWN);
  }, [conversations, sessions, address, slug, isOwn, currentUser]);
  return <RecentList recent={recent} />;
}

/**
 * Because the record is keyed by the union of kinds, a new kind doesn't compile until it has an
 * icon, a word and a way to open it here.
 */
const kinds: Record<RecentConversation['kind'], { icon: ReactNode; word: string; open: (id: string) => void }> = {
  a2a: { icon: <MessageCircle size={15} aria-hidden="true" />, word: 'a2a', open: showConversation },
  session: { icon: <FolderKanban size={15} aria-hidden="true" />, word: 'project', open: openLinkedThread },
};

/**
 * The key of a row joins kind and id, since an id is only looked up within its own kind and the
 * two kinds could share one.
 */
export function RecentList({ recent }: { recent: RecentConversation[] }) {
  // React takes what an effect returns for its cleanup, so void keeps the promise from it. The
  // empty list of dependencies makes this run on mount, not on each change of the list.
  useEffect(() => void useA2AStore.getState().ensureConversationsLoaded(), []);
  return (
    <ProfileSection title="Recent Conversations">
      {recent.length === 0 ? (
        <EmptyState title="No conversations yet." />
      ) : (
        <List label="Recent Conversations">
          {recent.map(({ id, kind, title, detail, time }) => (
            <ListItem
              key={`${kind} ${id}`}
              icon={kinds[kind].icon}
              title={title}
              detail={`${detail} · ${kinds[kind].word}`}
              end={time > 0 && <span className="text-sm text-ink-500">{formatRelativeShort(time)}</span>}
              onOpen={() => kinds[kind].open(id)}
            />
          ))}
        </List>
      )}
    </ProfileSection>
  );
}
