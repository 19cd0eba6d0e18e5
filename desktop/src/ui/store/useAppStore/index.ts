/**
 * Every session that the page knows, which one is open, the start card, the main tabs and the workspace list.
 * Screens read it through selectors and change it through its actions; server events come in at `handleServerEvent`.
 */
import { create } from 'zustand';
import { reportHandled } from '../../../shared/report-handled';
import type { ServerEvent } from '../../../shared/types';
import { desktopBridge } from '../../services/desktop-bridge';
import { duringServerEvent, notifyPerFrame } from '../notify-per-frame';
import { registerUserReset } from '../user-reset';
import { createActions } from './actions';
import { applyServerEvent } from './events';
import { refreshWrittenFiles } from './events/written-files';
import { watchDrawing } from './held-up';
import { initialAppData } from './initial-data';
import { keepPrompts } from './kept-prompts';
import type { StoreAccess } from './store-access';
import { isStreamedPiece, streamedPieces } from './streamed-pieces';
import type { AppState } from './types';
import { forgetAllSessionBuffers, takeBufferedEvents } from './waiting-events';

const getNow = (): AppState => useAppStore.getState();
const set = (fields: Partial<AppState>): void => useAppStore.setState(fields);
const pieces = streamedPieces(getNow, set, (sessionId, ...message) =>
  refreshWrittenFiles(sessionId, sessionId === getNow().activeSessionId, ...message),
);

const access: StoreAccess = {
  get: () => {
    pieces.apply();
    return getNow();
  },
  set,
  replayBufferedEvents: (sessionId, accepts) => {
    for (const event of takeBufferedEvents(sessionId, accepts)) handleServerEvent(event);
  },
};

function handleServerEvent(received: ServerEvent): void {
  const event = withoutCommonNames(received);
  if (!event) return;
  const isDrawn = event.type === 'session.history' || event.type === 'stream.message';
  if (isDrawn && event.payload.sessionId === getNow().activeSessionId) watchDrawing(event.payload.sessionId);
  if (isStreamedPiece(event) && getNow().sessions[event.payload.sessionId]) pieces.add(event);
  else duringServerEvent(() => applyServerEvent(access, event));
}

/** Conversations are looked up by their ids; one that is called what every object has would be found without being there. */
function withoutCommonNames(event: ServerEvent): ServerEvent | null {
  const isCommon = (id = '') => id in Object.prototype;
  if (event.type === 'session.list') {
    const sessions = event.payload.sessions.filter(({ id }) => !isCommon(id));
    return { ...event, payload: { ...event.payload, sessions } };
  }
  const { sessionId, session } = (event.payload ?? {}) as { sessionId?: string; session?: { id: string } };
  return isCommon(sessionId) || isCommon(session?.id) ? null : event;
}

export const useAppStore = create<AppState>()(
  notifyPerFrame(() => ({ ...initialAppData, ...createActions(access), handleServerEvent })),
);

keepPrompts(useAppStore);

/** The error that the page shows in its own line; one that a session's banner shows already is left out. */
export const visibleGlobalError = (state: AppState): string | null =>
  state.globalErrorSessionId ? null : state.globalError;

registerUserReset(() => {
  const { _clientId, sidebarCollapsed, sidebarWidth } = useAppStore.getState();
  forgetAllSessionBuffers();
  useAppStore.setState({ ...initialAppData, _clientId, sidebarCollapsed, sidebarWidth });
});

desktopBridge()
  ?.getClientId?.()
  .then(
    (id) => useAppStore.setState({ _clientId: id }),
    (error: unknown) => reportHandled(error),
  );

export { SIDEBAR_WIDTH } from './actions';
export { type AnswerDraft, answerDraftName } from './answer-drafts';
export { withoutSent } from './drafts';
export { refreshFiles } from './events/written-files';
export { noteFailedDrawing, notesRead } from './held-up';
export * from './interrupts';
export * from './message-order';
export * from './queued-prompts';
export { createSessionRecord, deriveSessionTitle } from './session-record';
export * from './tool-data';
export type * from './types';
export { unchangedPromptId } from './unheard-prompts';
