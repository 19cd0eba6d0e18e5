/** What the profiles of people and agents are made of. */
import { ArrowLeft, MessageCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { channelLabel } from '../../lib/channels';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { CollapsibleText } from '../shared/CollapsibleText';
import { EmptyState } from '../shared/EmptyState';
import { List, ListItem } from '../shared/List';
import type { Handles } from './channel-handles';

/**
 * The caller decides what the lines, the mark and the sections say; Profile only arranges them and
 * leaves out what is missing.
 */
interface ProfileProps {
  name: string;
  avatarUrl?: string | null;
  /** Beside the name. */
  mark?: ReactNode;
  /** The address, or who somebody is here. */
  lines: ReactNode[];
  /**
   * Null, undefined and empty text all leave the block out, together with its spacing.
   */
  description?: string | null;
  /**
   * The channel serves as the key of its entry, so it may occur only once. ownChannelHandles and
   * readHandles both see to that, as they build their pairs from a map and from an object's keys.
   */
  handles?: Handles;
  /**
   * Both fields are spread into BackButton, so their names must match its props. Without it no
   * button is drawn.
   */
  back?: { label: string; onBack: () => void };
  /**
   * Stands below the header in the same centred column, which is why ProfileSection takes the full
   * width for itself.
   */
  children?: ReactNode;
}

export const Profile = ({ name, avatarUrl, mark, lines, description, handles = [], back, children }: ProfileProps) => (
  <section aria-label={name} className="min-w-0 flex-1 overflow-y-auto">
    <div className="mx-auto flex w-full max-w-xl flex-col items-center gap-6 px-4 pt-6 pb-10">
      {back && <BackButton {...back} />}
      <header className="flex max-w-full flex-col items-center gap-1 text-center">
        <AgentAvatar avatarUrl={avatarUrl} name={name} size={64} label="" className="mb-2" />
        <div className="flex max-w-full items-center gap-2">
          <h1 className="min-w-0 text-xl font-semibold wrap-anywhere text-ink-900">{name}</h1>
          {mark}
        </div>
        {lines.filter(Boolean).map((line, index) => (
          <p key={index} className="max-w-full wrap-anywhere text-ink-500">
            {line}
          </p>
        ))}
        {description && (
          <div className="max-w-md pt-2">
            <CollapsibleText text={description} maxLines={8} className="text-pretty wrap-anywhere text-ink-600" />
          </div>
        )}
        {handles.length > 0 && (
          <ul aria-label="Reachable on" className="flex flex-wrap justify-center gap-1.5 pt-2">
            {handles.map(([channel, handle]) => (
              <li key={channel} className="rounded-full bg-ink-900/5 px-2.5 py-0.5 text-sm wrap-anywhere text-ink-600">
                <b className="font-medium text-ink-800">{channelLabel(channel) || channel}</b> {handle}
              </li>
            ))}
          </ul>
        )}
      </header>
      {children}
    </div>
  </section>
);

/**
 * The column of Profile centres its children, so the button has to place itself at the start. The
 * limit on its width is what lets a long label be cut off instead of widening the page.
 */
export const BackButton = ({ label, onBack }: { label: string; onBack: () => void }) => (
  <Button variant="ghost" onClick={onBack} className="max-w-full self-start px-2.5">
    <ArrowLeft size={15} aria-hidden="true" />
    <span className="truncate">{label}</span>
  </Button>
);

/**
 * Knows nothing of whom the message is for: the caller binds the recipient into onCompose.
 */
export const ProfileMessageButton = ({ onCompose, label = 'Message' }: { onCompose: () => void; label?: string }) => (
  <Button variant="brand" size="lg" onClick={onCompose}>
    <MessageCircle size={15} aria-hidden="true" />
    {label}
  </Button>
);

/**
 * The title is both the visible heading and the accessible name of the region, so the two can't
 * drift apart.
 */
export const ProfileSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="w-full space-y-2">
    <h2 className="font-semibold text-ink-800">{title}</h2>
    {children}
  </section>
);

/**
 * The slug has to be unique within one list, since it is the key of the row and the only thing
 * that onOpen gets.
 */
export interface ListedAgent {
  slug: string;
  name: string;
  description?: string | null;
  avatarUrl?: string | null;
}

interface AgentsOfPersonProps {
  title: string;
  /**
   * Without the at sign, which is put before it when the address is built.
   */
  username: string;
  agents: ListedAgent[];
  /** Stands there where there are none. */
  empty: string;
  /**
   * Gets the bare slug; the caller joins it with the person where it needs a whole address.
   */
  onOpen: (slug: string) => void;
}

export const AgentsOfPerson = ({ title, username, agents, empty, onOpen }: AgentsOfPersonProps) => (
  <ProfileSection title={title}>
    {agents.length === 0 ? (
      <EmptyState title={empty} />
    ) : (
      <List label={title}>
        {agents.map(({ slug, name, description, avatarUrl }) => (
          <ListItem
            key={slug}
            icon={<AgentAvatar avatarUrl={avatarUrl} name={name} size={32} label="" />}
            title={name}
            detail={[`@${username}/${slug}`, description].filter(Boolean).join(' · ')}
            onOpen={() => onOpen(slug)}
          />
        ))}
      </List>
    )}
  </ProfileSection>
);
