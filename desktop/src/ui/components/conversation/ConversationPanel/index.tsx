import type { ClientEvent } from '../../../../shared/types';

export interface ConversationPanelProps {
  sendEvent: (event: ClientEvent) => void;
  /** A new value gives a fresh start card. */
  startCardKey?: string;
}

/** The main view of the conversations tab: a session's transcript with its composer, or the start of a new one. */
export function ConversationPanel(_props: ConversationPanelProps) {
  return <section aria-label="Conversation" className="min-w-0 flex-1" />;
}
