export { CHANNEL_LABELS, channelLabel } from '../../../lib/channels';
export { AssistantTextBlock } from './AssistantTextBlock';
export { classifyErrorText, ERROR_CLASSIFICATIONS } from './classify-error';
export { clampVisualDepth, DEPTH_INDENT_PX, DepthIndent, MAX_VISUAL_DEPTH, traceDepth } from './depth';
export { ErrorEventCard } from './ErrorCard';
export { NoticeCard } from './NoticeCard';
export { ResourceChip, ResourceTypeIcon } from './ResourceChip';
export { UserMessageBubble } from './UserMessageBubble';
