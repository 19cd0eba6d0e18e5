/*
 * Draws the start page and connects its card to the app store and to the sending of events. The
 * fields of the draft come from the store, and the card's changes go back there through setters,
 * so they outlive this view. Starting goes through usePromptActions, which is given sendEvent.
 * Errors that belong to no session appear right below the card.
 */
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { ClientEvent } from '../../../../shared/types';
import { webSitePage } from '../../../lib/web-site';
import { requestWorkspaceList } from '../../../lib/workspace-list';
import { useAppStore } from '../../../store/useAppStore';
import { StartSessionCard } from '../../StartSessionCard';
import { ExternalLink } from '../../shared/ExternalLink';
import { usePromptActions } from '../../usePromptActions';
import { GlobalErrorLine } from './GlobalErrorLine';

/**
 * An empty setting also falls back to the default, because of the two bars. The optional access
 * keeps the module loadable where import.meta.env doesn't exist, as outside of Vite.
 */
const FEEDBACK_ADDRESS = import.meta.env?.VITE_FEEDBACK_ADDRESS || 'feedback@kavu.example';

interface StartViewProps {
  sendEvent: (event: ClientEvent) => void;
  /**
   * Used as the React key of the card: a new value mounts the card afresh and drops its local
   * state, while the draft in the store remains.
   */
  startCardKey: string;
}

/** The welcome, with the card that begins a session. */
export function StartView({ sendEvent, startCardKey }: StartViewProps) {
  // The selector builds a new object each time, so without useShallow every change in the store
  // would count as a change here. The object is spread into the card, so its field names must be
  // those of the card's props.
  const card = useAppStore(
    useShallow(({ cwd, prompt, agentSlug, pendingStart, workspaces }) => ({
      cwd,
      prompt,
      agentSlug,
      pendingStart,
      workspaces,
    })),
  );
  // Taken without a subscription, since only the functions are needed and not their changes.
  const { setStartTarget, setPrompt, setAgentSlug } = useAppStore.getState();
  const { handleStartFromModal } = usePromptActions(sendEvent);
  // Asks once for each mount. The arrow passes the call's result on to React, so
  // requestWorkspaceList may return nothing or a cleanup function, but not a promise.
  useEffect(() => requestWorkspaceList(), []);

  return (
    <div className="start-grid min-h-0 flex-1 overflow-y-auto">
      <div className="mx-auto flex min-h-full w-full max-w-[44rem] flex-col px-6 pt-[16vh] pb-8 text-center">
        <h1 className="text-2xl font-semibold tracking-tight text-balance text-ink-900">
          Let's knock something off your list.
        </h1>
        <p className="mt-1.5 mb-7 text-balance text-ink-500">
          Kavu is an early research preview. New improvements ship frequently.{' '}
          <ExternalLink href={webSitePage('/docs/')}>Learn more</ExternalLink> or{' '}
          <ExternalLink href={`mailto:${FEEDBACK_ADDRESS}`}>give feedback</ExternalLink>.
        </p>
        <StartSessionCard
          key={startCardKey}
          {...card}
          onStartTargetChange={setStartTarget}
          onPromptChange={setPrompt}
          onAgentSlugChange={setAgentSlug}
          onStart={handleStartFromModal}
        />
        <GlobalErrorLine className="mt-2 text-left" />
      </div>
    </div>
  );
}
