/*
 * Lays out the parties that `view.header` has already sorted into a left group and an optional
 * handler. Each party is drawn by `HeaderParty`, which adds a picture, a channel badge and a
 * button to the linked thread where the data allows them. The thread buttons follow the handler:
 * with one, they stand beside each party; without one, the left parties' buttons move to the right
 * edge. The handler's name also says when the agent is switched off.
 */
import { Activity } from 'lucide-react';
import { Fragment } from 'react';
import { channelBadgeColor, channelLabel } from '../../lib/channels';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { HoverTooltip } from '../shared/HoverTooltip';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Tooltip } from '../shared/Tooltip';
import { useIsAgentOn } from './AgentSwitch';
import type { HeaderPartyInfo } from './header-parties';
import { useNamesakeAddress } from './namesakes';
import { canOpenHeaderParty, openHeaderParty, openLinkedThread } from './open-profile';
import type { ConversationView } from './useConversationView';

/** Who takes part: the other side at the left, the user's agent that answers at the right. */
export function ConversationHeader({ view }: { view: ConversationView }) {
  const { left, handler, handlerAvatarSide } = view.header;
  const address = useNamesakeAddress(view.conversation.id);
  // The hook stands before the `&&` so that it runs on every render, as React requires; swapping
  // the operands would make the call conditional. A conversation without the switch is never
  // marked as switched off.
  const isOff = !useIsAgentOn(view.conversation.id) && view.hasAgentSwitch;
  return (
    <header className="flex shrink-0 flex-wrap items-center justify-between gap-x-4 gap-y-1 border-b border-line px-4 py-2.5">
      <div className="flex max-w-full min-w-0 items-center gap-2">
        {left.map((party, index) => (
          <Fragment key={party.key}>
            {index > 0 && <span className="text-ink-500">&</span>}
            <HeaderParty party={party} avatarSide="left" showThread={handler !== null} isTitle={index === 0} />
          </Fragment>
        ))}
        {address && <span className="truncate text-ink-500">{address}</span>}
      </div>
      <div className="flex min-w-0 items-center gap-2">
        {handler ? (
          <HeaderParty party={handler} avatarSide={handlerAvatarSide} statusLabel={isOff ? 'switched off' : null} />
        ) : (
          left.map(
            ({ key, name, threadId }) => threadId && <AgentActivityButton key={key} name={name} threadId={threadId} />,
          )
        )}
      </div>
    </header>
  );
}

interface HeaderPartyProps {
  party: HeaderPartyInfo;
  avatarSide: 'left' | 'right';
  /**
   * Defaults to true, which the handler relies on. The left parties pass false when there is no
   * handler, since their buttons are then drawn at the right and would otherwise appear twice.
   */
  showThread?: boolean;
  statusLabel?: string | null;
  /** Its name is what the conversation is called. */
  isTitle?: boolean;
}

const PICTURE_PX = 28;

function HeaderParty({ party, avatarSide, showThread = true, statusLabel, isTitle }: HeaderPartyProps) {
  const { name, avatarUrl, kind, channel, threadId } = party;
  // The empty label keeps the face from being read out a second time: the name follows as text,
  // and the button around the face has its own label.
  const face = <AgentAvatar avatarUrl={avatarUrl} name={name} size={PICTURE_PX} label="" />;
  // Only a party with something to open gets a button; for the others the bare face avoids a
  // control that does nothing.
  const picture = canOpenHeaderParty(party) ? (
    <Tooltip text={kind === 'person' ? 'View contact' : 'View agent'} side="bottom">
      <button
        type="button"
        aria-label={`View ${name}`}
        onClick={() => openHeaderParty(party)}
        className="shrink-0 rounded-full outline-offset-2"
      >
        {face}
      </button>
    </Tooltip>
  ) : (
    face
  );
  // Only the first left party is the title, so the header has a single `h1` even when two names
  // are joined by "&".
  const Name = isTitle ? 'h1' : 'p';
  return (
    <>
      {avatarSide === 'left' && picture}
      <Name className={mergeClassNames('truncate text-base', isTitle ? 'font-semibold text-ink-900' : 'text-ink-600')}>
        {name}
        {statusLabel && <span className="font-normal text-ink-500"> ({statusLabel})</span>}
      </Name>
      {channel && <ChannelBadge channel={channel} />}
      {avatarSide === 'right' && picture}
      {showThread && threadId && <AgentActivityButton name={name} threadId={threadId} />}
    </>
  );
}

/**
 * The colour lookup gets a trimmed, lower-case key, while the label lookup gets the channel as it
 * came.
 */
const ChannelBadge = ({ channel }: { channel: string }) => (
  <span
    className="shrink-0 rounded-full px-2 py-0.5 text-xs font-medium text-white"
    style={{ backgroundColor: channelBadgeColor(channel.trim().toLowerCase()) }}
  >
    {channelLabel(channel)}
  </span>
);

const AgentActivityButton = ({ name, threadId }: { name: string; threadId: string }) => (
  <HoverTooltip label={'View agent activity\nOpen the full session behind this chat.'} placement="bottom">
    <Button
      variant="ghost-tint"
      size="icon"
      aria-label={`View ${name} agent activity`}
      onClick={() => openLinkedThread(threadId)}
    >
      <Activity size={15} aria-hidden="true" />
    </Button>
  </HoverTooltip>
);
