/*
 * Shows a card for each local agent session of a conversation, or one card alone when the user has
 * focused it. The focus is held here as a session id and changed by the cards through
 * `toggleFocus`. The outer element carries `data-local-agents`, by which `useTranscriptScroll`
 * finds the list to scroll when a single transcript is in sight.
 */
import { Bot } from 'lucide-react';
import { useCallback, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { usePanelStore } from '../../../store/usePanelStore';
import { localAgentSessionsOf } from '../../../store/usePanelStore/local-agents';
import { EmptyState } from '../../shared/EmptyState';
import type { PanelSubject } from '../panel-subject';
import { LocalAgentSessionCard } from './LocalAgentSessionCard';

/** The coding agents that a conversation has at work on the user's computers, newest first. */
export function LocalAgentSessionsView({ sessionId }: Pick<PanelSubject, 'sessionId'>) {
  // The shallow comparison spares a render while the same session objects stand in the same order,
  // even if the array is another.
  const sessions = usePanelStore(
    useShallow((panel) => localAgentSessionsOf(panel, sessionId).sort((a, b) => b.createdAt - a.createdAt)),
  );
  const [focusedId, setFocusedId] = useState<string | null>(null);
  // Working from the previous state lets the callback keep one identity for all renders.
  const toggleFocus = useCallback(
    (localSessionId: string) => setFocusedId((focused) => (focused === localSessionId ? null : localSessionId)),
    [],
  );

  if (!sessions.length) return <EmptyState fill Icon={Bot} title="No local agent sessions yet." />;
  // If the focused session is gone, this is empty and the whole list shows again.
  const focused = sessions.filter(({ localSessionId }) => localSessionId === focusedId);
  const shown = focused.length ? focused : sessions;
  return (
    <div data-local-agents="" className="min-h-0 flex-1 overflow-y-auto">
      {shown.map((session, index) => (
        <LocalAgentSessionCard
          key={session.localSessionId}
          session={session}
          isFirst={index === 0}
          focused={focused.length > 0}
          visibleSessionCount={shown.length}
          onToggleFocus={toggleFocus}
        />
      ))}
    </div>
  );
}
