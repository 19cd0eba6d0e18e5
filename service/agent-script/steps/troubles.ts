import { threadsOf } from '../../state/threads';
import type { Step } from '..';

export const steps: Record<string, Step> = {
  /** Fails the first time; trying again goes well. */
  error: async (turn) => {
    if (turn.attempt > 1) return turn.say('This time it worked.');
    turn.fail('The model did not answer in time.');
  },

  /** `#error-always:429` fails with that text. */
  'error-always': (turn, text = 'The model is not available.') => turn.fail(text, { code: 'model_unavailable' }),

  /** An error that is announced but is no part of the conversation. */
  notice: (turn) => {
    turn.emit('error', {
      error: 'The project is offline; I work with what I know.',
      kind: 'notification',
      code: 'workspace_offline',
    });
  },

  /** Breaks the thread's event streams; the agent works on. */
  cut: async (turn) => {
    for (const stream of turn.service.streams.to('thread', turn.thread.id)) stream.cut();
    await turn.pause(300);
  },

  /** Markers given out so far mean nothing any more, and the streams are broken. */
  resync: (turn) => {
    threadsOf(turn.service).forgetMarkers(turn.thread);
    for (const stream of turn.service.streams.to('thread', turn.thread.id)) stream.cut();
  },

  /** Works until it is stopped or released. */
  wait: (turn) => turn.hold(),

  waking: async (turn) => {
    turn.emit('execution_phase', { phase: 'waking_workspaces', workspace_count: 1 });
    await turn.pause(2000);
    turn.emit('execution_phase', { phase: null, workspace_count: 0 });
  },
};
