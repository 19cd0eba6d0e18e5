import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { AppEntry } from './AppEntry';
import { Announcements } from './components/shared/Announcements';
import { ErrorBoundary } from './components/shared/ErrorBoundary';
import { keepFocus } from './components/shared/focus-handover';
import { TooltipProvider } from './components/shared/Tooltip';
import { askForSessions } from './early-sessions';
import { dropHeldPresses } from './lib/held-keys';
import { earlyMainLayout } from './main-layout';
import { installErrorReporting } from './services/diagnostics';
import { onDraftsRead } from './services/drafts';
import { noteFailedDrawing, notesRead, useAppStore } from './store/useAppStore';
import { useAuthStore } from './store/useAuthStore';
import './styles.css';

/** Longer than the back end takes to tell who is signed in, unless it has to renew the sign-in first. */
const ANSWER_MS = 50;
/** A busy computer takes its time; opened without the notes, a conversation would hold up the page once more. */
const NOTES_MS = 5000;
/** Before that, nobody sees the sentence that stands in for the main layout. */
const LAYOUT_MS = 200;

installErrorReporting();
// Before anything in the page answers to a key.
addEventListener('keydown', dropHeldPresses, { capture: true });
keepFocus();

async function start(): Promise<void> {
  // What is drawn before the answers would be replaced at once.
  await Promise.all([atMost(ANSWER_MS, useAuthStore.getState().initialize()), atMost(NOTES_MS, notesRead)]);
  if (useAuthStore.getState().user) {
    const sessions = askForSessions();
    await atMost(LAYOUT_MS, earlyMainLayout, new Promise<void>(onDraftsRead), sessions.answer);
    sessions.show();
  }
  createRoot(document.getElementById('root')!).render(
    <StrictMode>
      <ErrorBoundary onCaught={leaveConversation}>
        <TooltipProvider>
          <AppEntry />
        </TooltipProvider>
        <Announcements />
      </ErrorBoundary>
    </StrictMode>,
  );
}

const atMost = (milliseconds: number, ...answers: unknown[]): Promise<unknown> =>
  Promise.race([
    Promise.all(answers),
    new Promise((resolve) => {
      setTimeout(resolve, milliseconds);
    }),
  ]);

/** What can't be drawn would fail again at once if it were opened by itself. */
function leaveConversation(): void {
  const { activeSessionId } = useAppStore.getState();
  if (activeSessionId) void noteFailedDrawing(activeSessionId);
}

void start();
