export { MessageList, type MessageListProps } from './MessageList';
export { bottomRunwayKey, fallbackMessageKey, messageKey, uniqueMessageKeys } from './message-keys';
