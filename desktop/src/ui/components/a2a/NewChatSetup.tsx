import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';

export const NewChatSetup = ({ onCancel }: { onCancel: () => void }) => (
  <EmptyState fill title="New chats are not here yet" action={<Button onClick={onCancel}>Back to messages</Button>} />
);
