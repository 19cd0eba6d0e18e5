import { type SessionState, useAppStore } from '../../../store/useAppStore';

const textOf = (session: SessionState | undefined): string | null => {
  if (session?.status !== 'running') return null;
  const { type, workspaceCount = 1 } = session.executionPhase ?? {};
  if (type === 'reconnecting') return 'Connection lost. Reconnecting…';
  if (type !== 'waking_workspaces') return 'Working…';
  return workspaceCount > 1 ? `Connecting to ${workspaceCount} workspaces…` : 'Connecting to workspace…';
};

/** Says just above the composer that the agent is at work. It lies over the end of the transcript and moves nothing. */
export function WorkingLine({ sessionId }: { sessionId: string }) {
  const text = useAppStore(({ sessions }) => textOf(sessions[sessionId]));
  return (
    <div role="status" className="pointer-events-none absolute inset-x-0 bottom-full">
      {text && (
        <div className="bg-linear-to-t from-surface from-60% to-transparent pt-4">
          <div className="mx-auto max-w-[50rem] px-4 pb-1.5">
            <span className="shimmer-text text-base font-medium">{text}</span>
          </div>
        </div>
      )}
    </div>
  );
}
