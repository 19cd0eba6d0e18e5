export { AssistantEventBlock, EventCard, type EventCardProps } from './EventCard';
export { DEFAULT_MESSAGE_HEIGHT_PX, estimateMessageHeight } from './estimate-height';
export { MessageList, type MessageListProps } from './MessageList';
export { MemoizedEventCard } from './MessageRow';
export { bottomRunwayKey, fallbackMessageKey, messageKey, uniqueMessageKeys } from './message-keys';
