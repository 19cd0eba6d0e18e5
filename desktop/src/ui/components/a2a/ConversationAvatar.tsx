/*
 * Draws one or two parties as a single picture of a given height. A channel mark is tried first,
 * then a lone avatar when there is no second name, then two near-equal avatars, and last a small
 * second avatar in the corner. Composite pictures go through `frame`, which gives them one spoken
 * label, and the overlapping part sits in a `Ring`.
 */
import type { CSSProperties, ReactNode } from 'react';
import { channelBadge, channelBadgeColor } from '../../lib/channels';
import { AgentAvatar } from '../shared/AgentAvatar';
import { mergeClassNames } from '../shared/mergeClassNames';

export interface ConversationAvatarProps {
  mainName: string;
  mainImageUrl?: string | null;
  subName?: string | null;
  subImageUrl?: string | null;
  /** How the second party stands beside the first: as a small mark, as its equal, or as the service between them. */
  variant?: 'badge' | 'peers' | 'channel';
  channel?: string | null;
  /** Edge length in pixels. */
  size?: number;
  className?: string;
}

/**
 * Total added to the width and height of the inner picture: two pixels of padding on each side.
 */
const RING_PX = 4;

/** Who talks in a conversation, in one picture. */
export function ConversationAvatar(props: ConversationAvatarProps) {
  const { mainName, mainImageUrl, subImageUrl, variant = 'badge', size = 40, className } = props;
  const subName = props.subName?.trim();
  // Empty for the other variants. A blank channel also ends up empty, and the picture is then
  // drawn from the second name, as if no channel had been asked for.
  const channel = variant === 'channel' ? props.channel?.trim().toLowerCase() : '';
  const main = <AgentAvatar avatarUrl={mainImageUrl} name={mainName} size={size} />;
  const frame = (label: string, width: number, children: ReactNode) => (
    <span
      role="img"
      aria-label={label}
      className={mergeClassNames('relative block shrink-0', className)}
      style={{ width, height: size }}
    >
      {children}
    </span>
  );

  if (channel) {
    // At size 40 the mark is 18 pixels wide and its text 8; the text never goes below 7 on small
    // avatars.
    const edge = Math.round(size * 0.44);
    return frame(
      `${mainName} on ${channel}`,
      size,
      <>
        {main}
        <Ring edge={edge} style={atCorner(edge)}>
          <span
            aria-hidden="true"
            className="flex size-full items-center justify-center rounded-full leading-none font-semibold text-white"
            style={{ backgroundColor: channelBadgeColor(channel), fontSize: Math.max(7, Math.round(edge * 0.42)) }}
          >
            {channelBadge(channel)}
          </span>
        </Ring>
      </>,
    );
  }
  // A second name that is missing or only spaces leads here, so `className` goes straight to the
  // avatar because there is no frame to carry it.
  if (!subName) return <AgentAvatar avatarUrl={mainImageUrl} name={mainName} size={size} className={className} />;
  if (variant === 'peers') {
    // At size 40 each avatar is 29 pixels and the frame 45 wide, so the two overlap. The first
    // sits at top 6 and the ring, 33 high, at top 4; its 2 pixels of padding bring both faces to
    // the same height.
    const edge = Math.round(size * 0.72);
    const top = (height: number) => Math.round((size - height) / 2);
    return frame(
      `${mainName} and ${subName}`,
      Math.round(edge * 1.55),
      <>
        <AgentAvatar
          avatarUrl={mainImageUrl}
          name={mainName}
          size={edge}
          className="absolute left-0"
          style={{ top: top(edge) }}
        />
        <Ring edge={edge} style={{ right: 0, top: top(edge + RING_PX) }}>
          <AgentAvatar avatarUrl={subImageUrl} name={subName} size={edge} />
        </Ring>
      </>,
    );
  }
  const edge = Math.round(size * 0.42);
  return frame(
    `${mainName} with ${subName}`,
    size,
    <>
      {main}
      <Ring edge={edge} style={atCorner(edge)}>
        <AgentAvatar avatarUrl={subImageUrl} name={subName} size={edge} />
      </Ring>
    </>,
  );
}

function atCorner(edge: number): CSSProperties {
  // Negative, so the ring hangs slightly over the corner: an edge of 17 gives 21 * 0.18, rounded
  // to 4 pixels outside.
  const offset = -Math.round((edge + RING_PX) * 0.18);
  return { right: offset, bottom: offset };
}

/** Sets the smaller picture apart from the one that it lies over. */
const Ring = ({ edge, style, children }: { edge: number; style: CSSProperties; children: ReactNode }) => (
  <span
    className="absolute flex rounded-full bg-panel p-0.5"
    style={{ width: edge + RING_PX, height: edge + RING_PX, ...style }}
  >
    {children}
  </span>
);
