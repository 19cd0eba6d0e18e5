import { backendCall } from '../libs/backend-client';
import { inBackground } from '../libs/background';
import type { ClientEventHandler } from './handler';

/** Hands on what the page's panel shows to the agent that asked. */
export const panelResponse: ClientEventHandler<'panel.response'> = (
  _store,
  { requestId, threadId, llmTabs, adhocTabs },
) =>
  inBackground(
    backendCall('/api/panel/response', {
      method: 'POST',
      body: { request_id: requestId, thread_id: threadId, llm_tabs: llmTabs, adhoc_tabs: adhocTabs },
    }),
    '[ipc-handlers] Failed to send panel response:',
  );
