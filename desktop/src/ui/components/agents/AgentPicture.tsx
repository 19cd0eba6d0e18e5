/*
 * Wraps AvatarChoice for an agent: a chosen photo or a shuffle goes straight to the store under
 * the agent's slug, and GIF images are accepted besides the usual photo types.
 */
import { useAgentsStore } from '../../store/useAgentsStore';
import { AvatarChoice, PHOTO_TYPES } from '../shared/AvatarChoice';

interface AgentPictureProps {
  slug: string;
  name: string;
  url: string;
  disabled?: boolean;
}

/** Gives an agent another picture at once. */
export function AgentPicture({ slug, ...rest }: AgentPictureProps) {
  const { uploadAgentAvatar, shuffleAgentAvatar } = useAgentsStore.getState();
  return (
    <AvatarChoice
      {...rest}
      slug={slug}
      accept={`${PHOTO_TYPES},image/gif`}
      onPhoto={(file) => uploadAgentAvatar(slug, file)}
      onShuffle={() => shuffleAgentAvatar(slug)}
    />
  );
}
