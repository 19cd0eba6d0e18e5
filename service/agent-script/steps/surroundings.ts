/*
 * Plays what happens around the conversation: tabs in the panel, agent sessions on the user's
 * computer, past runs of schedules and the start of a workspace. Some steps send events through
 * the turn, others change the state that belongs to the service, and `panel-query` does both,
 * since it waits for an answer to its own event. The two steps for local agents share the thread's
 * sessions: what the first starts, the second finds as the newest.
 */
import { randomUUID } from 'node:crypto';
import type { ScheduleRun } from '../../../desktop/src/shared/types';
import { newId } from '../../service';
import { agentsOf } from '../../state/agents';
import { localAgentsOf } from '../../state/local-agents';
import { panelAnswersOf } from '../../state/panel-answers';
import { schedulesOf } from '../../state/schedules';
import type { Step } from '..';

export const steps: Record<string, Step> = {
  /** Puts tabs of each kind into the right panel. */
  panel: (turn) => {
    // `select_tab_id` has to be the id of one of the tabs in the same update.
    turn.emit('panel_update', {
      tabs: [
        { id: 'notes', label: 'Notes', type: 'markdown', content: '# Notes\n\nWritten while we talk.' },
        {
          id: 'steps',
          label: 'Steps',
          type: 'tasks',
          items: [
            { id: '1', subject: 'Read the brief', status: 'completed' },
            { id: '2', subject: 'Write a draft', status: 'in_progress', activeForm: 'Writing a draft' },
            { id: '3', subject: 'Ask for a review', status: 'pending' },
          ],
        },
        { id: 'page', label: 'Page', type: 'url', url: 'https://example.com/' },
        {
          id: 'sketch',
          label: 'Sketch',
          type: 'html',
          content:
            '<h1>Sketch</h1>\n<p>A first idea.</p>\n<script>document.querySelector("p").append(" It moves.")</script>',
        },
        { id: 'plan', label: 'plan.md', type: 'file', path: 'notes/plan.md', workspace: turn.thread.workspaceId },
      ],
      select_tab_id: 'notes',
    });
  },

  /** Asks which tabs are open and says how many there are. */
  'panel-query': async (turn) => {
    const requestId = randomUUID();
    // The answer is expected before the question goes out; the other way round, a quick reply
    // could arrive with nobody waiting for its id.
    const answer = panelAnswersOf(turn.service).expect(requestId);
    turn.live('panel_query', { thread_id: turn.thread.id, request_id: requestId });
    // Either list may be missing and then counts as empty: two tabs in one and one in the other
    // are told as 3.
    const { llm_tabs = [], adhoc_tabs = [] } = await turn.until(answer);
    await turn.say(`You have ${llm_tabs.length + adhoc_tabs.length} tabs open.`);
  },

  /** Starts an agent session on the user's computer. It stays and can be written to. */
  'local-agent': (turn, task = 'Tidy the notes') => {
    const sessions = localAgentsOf(turn.service);
    const [call = ''] = turn.call({ name: 'LocalAgent', args: { action: 'start', agent: 'helper', task } });
    const session = sessions.start(turn.thread);
    // The task is handed over and not waited for, so the result below only says that the session
    // has begun, while its work goes on by itself.
    sessions.send(session, { message: task, source: 'agent' });
    turn.result(call, `Started session ${session.id}`);
  },

  /** Writes to the newest of the thread's agent sessions. */
  'local-agent-message': (turn, message = 'Look again') => {
    const sessions = localAgentsOf(turn.service);
    const [call = ''] = turn.call({ name: 'LocalAgent', args: { action: 'send', message } });
    // Looked up after the call was opened, so that a thread without a session shows a failed call
    // instead of nothing.
    const session = sessions.newestOf(turn.thread);
    if (!session) return turn.result(call, 'There is no session to write to.', { is_error: true });
    sessions.send(session, { message, source: 'agent' });
    turn.result(call, `Sent to session ${session.id}`);
  },

  /** Tells of three past runs of the agent's scheduled tasks. */
  scheduled: (turn) => {
    // Without an agent `tell` adds nothing, because runs are kept under the agent's id.
    const agent = agentsOf(turn.service).find(turn.thread.userId, turn.thread.agentSlug);
    const hour = 3_600_000;
    const day = 24 * hour;
    // `age` says how long ago the run ended, and each run lasted one minute. With an age of one
    // hour at 12:00 it began at 10:59 and ended at 11:00.
    const tell = (age: number, run: Pick<ScheduleRun, 'job_id' | 'job_name' | 'status' | 'summary' | 'error'>) => {
      const end = Date.now() - age;
      const times = { started_at_ms: end - 60_000, ended_at_ms: end };
      // Every run asks for a new id, so playing the step again adds three more and replaces none.
      if (agent) schedulesOf(turn.service).addRun(agent.id, { run_id: newId('run'), ...run, ...times });
    };
    const news = { job_id: 'schedule_news', job_name: 'Morning news' };
    // Told from the oldest to the newest: two days, one day and one hour ago.
    tell(2 * day, { ...news, status: 'completed', summary: 'Three articles about the harbour.' });
    tell(day, { ...news, status: 'failed', error: 'The news page did not answer.' });
    tell(hour, { job_id: 'schedule_watering', job_name: 'Water the garden', status: 'completed' });
  },

  /** Asks the application to start the thread's workspace. */
  spawn: (turn) => {
    // The machine is the part of the workspace id after the first slash: "a/b" gives "b". An id
    // without a slash leaves `machine_id` undefined.
    const { workspaceId = '', workspacePath = '' } = turn.thread;
    turn.live('spawn_workspace', {
      workspace_id: workspaceId,
      path: workspacePath,
      machine_id: workspaceId.split('/')[1],
      request_id: randomUUID(),
    });
  },
};
