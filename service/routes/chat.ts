/*
 * Registers the HTTP routes for talking with an agent in a thread: sending, stopping, answering an
 * open question, retrying, and reading or changing the queue and the permission mode. A handler
 * reads its input, gets the thread through ownThread with the user id from the request context,
 * and passes the work to the shared turns and threads state. Only the message and thread routes
 * create threads. Checks come before changes, and the code counts on refuse not returning, so the
 * lines after it run only with input that passed.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { PermissionMode, PromptResource } from '../../desktop/src/shared/types/session';
import { readBody, refuse, required, textOf } from '../answers';
import { receivedOf } from '../received';
import type { App, Service } from '../service';
import { agentsOf } from '../state/agents';
import { panelAnswersOf } from '../state/panel-answers';
import { type Thread, threadsOf } from '../state/threads';
import { workspacesOf } from '../state/workspaces';
import { ownThread } from '../thread-access';
import type { Feedback } from '../turn';
import { turnsOf } from '../turns';

/**
 * Both ways of setting a mode go by this list, so a mode that is added to the type is not accepted
 * until it stands here too.
 */
const MODES: PermissionMode[] = ['default', 'autoReview', 'acceptEdits', 'bypassPermissions', 'dontAsk'];

export function register(app: App, service: Service): void {
  const threads = threadsOf(service);
  const turns = turnsOf(service);
  const workspaces = workspacesOf(service);

  app.post('/api/chat/message', async (c) => {
    const body = await readBody(c);
    const { userId } = c.var;
    const threadId = required(body, 'thread_id');
    const resources = Array.isArray(body.resources) ? (body.resources as PromptResource[]) : [];
    // Text of blanks alone counts as empty, but resources may go without text. This check stands
    // before the thread is looked up, so an empty message never leaves a new thread behind.
    if (!textOf(body.content).trim() && !resources.length) refuse(422, 'Write a message first.');
    // An unknown id opens a new thread under that very id, so a client may choose the id before it
    // sends the first message.
    const thread = threads.get(threadId) ? ownThread(service, userId, threadId) : newThread(threadId);
    // An unknown or absent mode is passed over and the thread keeps the one it has, while the
    // permission-mode route below answers 422.
    if (MODES.includes(body.permission_mode as PermissionMode)) {
      thread.permissionMode = body.permission_mode as PermissionMode;
    }
    const path = textOf(body.workspace_path);
    // The id that the client sends wins. Otherwise machine "m1" and a path of user "u1" give
    // "u1/m1/" and the first 8 hex digits of the path's SHA-256, so the same folder gets the same
    // id each time. Without a machine id or a path the result is empty, and the thread keeps its
    // workspace.
    const workspaceId = textOf(body.workspace_id) || workspaceIdFor(userId, textOf(body.machine_id), path);
    if (workspaceId) {
      thread.workspaceId = workspaceId;
      thread.workspacePath = path || thread.workspacePath;
      workspaces.remember(userId, workspaceId, { path, machine: textOf(body.machine_name) });
    }
    // Mode and workspace are set by now, so the message is posted to a thread that has its new
    // settings. The text goes on untrimmed, and a random id is made only where the client named
    // none for the item.
    turns.post(thread, { id: textOf(body.queue_item_id) || randomUUID(), content: textOf(body.content), resources });
    return c.json({ thread_id: thread.id });

    function newThread(id: string): Thread {
      // Deleted ids are remembered, so a late message cannot bring a deleted conversation back
      // under its old id.
      if (threads.deleted.has(id)) refuse(404, 'This conversation has been deleted.');
      // The agent is needed only for a new thread; a message to a known one may leave it out.
      const agentSlug = required(body, 'agent_slug');
      if (!agentsOf(service).find(userId, agentSlug)) refuse(404, `There is no agent "${agentSlug}".`);
      return threads.create({ id, userId, agentSlug });
    }
  });

  app.post('/api/chat/thread', async (c) => {
    const agentSlug = required(await readBody(c), 'agent_slug');
    const agent = agentsOf(service).find(c.var.userId, agentSlug) ?? refuse(404, 'Agent not found');
    // No id is passed here, so the client learns it from the answer. An agent without a name lends
    // its slug as the title.
    const thread = threads.create({ userId: c.var.userId, agentSlug, isDefault: true, title: agent.name || agentSlug });
    return c.json({ thread_id: thread.id });
  });

  app.post('/api/chat/stop', async (c) => {
    const thread = ownThread(service, c.var.userId, required(await readBody(c), 'thread_id'));
    await turns.stop(thread);
    return c.json({ stopped: true });
  });

  app.post('/api/chat/respond', async (c) => {
    const body = await readBody(c);
    const thread = ownThread(service, c.var.userId, required(body, 'thread_id'));
    const feedback = body.feedback as Feedback | undefined;
    // Either a cancel or a list of answers will do: { cancel: true } passes, and so does {
    // answers: [] }, but a body without feedback gets 422.
    if (!feedback?.cancel && !Array.isArray(feedback?.answers)) refuse(422, 'The answer is missing.');
    // Noted before the question is looked up, so an answer that is then refused with 409 is in
    // this list as well.
    receivedOf(service).feedback.push(body);
    if (!turns.respond(thread, required(body, 'interrupt_id'), feedback as Feedback)) {
      refuse(409, 'This question is no longer open.');
    }
    return c.json({ thread_id: thread.id });
  });

  app.post('/api/chat/try-again', async (c) => {
    const thread = ownThread(service, c.var.userId, required(await readBody(c), 'thread_id'));
    if (!thread.lastPrompt) refuse(409, 'There is nothing to try again.');
    turns.tryAgain(thread);
    return c.json({ thread_id: thread.id });
  });

  app.post('/api/chat/cancel-queued', async (c) => {
    const body = await readBody(c);
    const thread = ownThread(service, c.var.userId, required(body, 'thread_id'));
    // Anything but a list counts as no ids, and the answer names the items that were really
    // cancelled, which may be fewer than were asked for.
    const ids = Array.isArray(body.queue_item_ids) ? body.queue_item_ids.map(String) : [];
    return c.json({ canceled_queue_item_ids: turns.cancelQueued(thread, ids) });
  });

  app.get('/api/chat/queue/:id', (c) => {
    const { queue } = ownThread(service, c.var.userId, c.req.param('id'));
    // Size and flag come from the same queue as the list, so the three agree. Of an item only its
    // id and content go out.
    return c.json({
      has_pending_messages: queue.length > 0,
      queue_size: queue.length,
      pending_messages: queue.map(({ id, content }) => ({ id, content })),
    });
  });

  app.get('/api/chat/permission-mode/:id', (c) =>
    c.json({ permission_mode: ownThread(service, c.var.userId, c.req.param('id')).permissionMode }),
  );

  app.post('/api/chat/permission-mode', async (c) => {
    const body = await readBody(c);
    const thread = ownThread(service, c.var.userId, required(body, 'thread_id'));
    const mode = MODES.find((known) => known === body.permission_mode) ?? refuse(422, 'Unknown permission mode.');
    thread.permissionMode = mode;
    // The mode is saved before the event goes out, so whoever hears of the change finds it stored.
    threads.save(thread);
    turns.emit(thread, 'permission_mode_changed', { thread_id: thread.id, permission_mode: mode });
    return c.json({ permission_mode: mode });
  });

  app.post('/api/panel/response', async (c) => {
    const body = await readBody(c);
    // Called for its check alone: the answer is taken only if the thread may be used by this user.
    ownThread(service, c.var.userId, required(body, 'thread_id'));
    panelAnswersOf(service).take(required(body, 'request_id'), body);
    return c.json({ received: true });
  });
}

/** A folder that the application names without its id gets the one that the application itself would give it. */
const workspaceIdFor = (userId: string, machineId: string, path: string): string =>
  machineId && path && `${userId}/${machineId}/${createHash('sha256').update(path).digest('hex').slice(0, 8)}`;
