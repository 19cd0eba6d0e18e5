/** Commands of the service for the messaging accounts of this computer. */
import { errorText } from '../../shared/error-text';
import { reportHandled } from '../../shared/report-handled';
import { type Fields, isText } from '../../shared/values';
import { backendCall } from './backend-client';
import type { DesktopControlHandlers } from './desktop-control-stream';
import { sendMediaToBridge, sendReplyToBridge } from './wechat-bridge-spawner';
import { fetchBridgeHistory, sendToBridge } from './whatsapp-bridge-spawner';

interface DesktopControlResponse {
  request_id: string;
  success: boolean;
  data?: object;
  error?: string;
}

const submitDesktopControlResponse = (body: DesktopControlResponse): Promise<void> =>
  backendCall('/api/desktop/control/response', {
    method: 'POST',
    body,
    fallback: ({ status }) => `Desktop control response failed (${status})`,
  });

const text = (value: unknown): string => String(value ?? '');

/** Carries out a command and tells the service how it went. */
async function answer(request_id: string, work: () => Promise<object>): Promise<void> {
  let response: DesktopControlResponse;
  try {
    response = { request_id, success: true, data: await work() };
  } catch (error) {
    reportHandled(error);
    response = { request_id, success: false, error: errorText(error) };
  }
  try {
    await submitDesktopControlResponse(response);
  } catch (error) {
    reportHandled(error);
    console.error(`[desktop-control] Failed to post the response for ${request_id}:`, error);
  }
}

/** One of the two commands for WeChat; `content` is the field without which there is nothing to send. */
function onWeChat(
  name: string,
  content: 'text' | 'media_url',
  send: (accountId: string, command: { requestId: string; conversationId: string }, event: Fields) => Promise<Fields>,
) {
  return async (event: Fields): Promise<void> => {
    const requestId = text(event.request_id);
    if (!requestId) return;
    await answer(requestId, async () => {
      const [accountId, conversationId] = [text(event.account_id), text(event.conversation_id)];
      if (!accountId || !conversationId || !text(event[content])) {
        throw new Error(`Malformed ${name} event: missing required fields`);
      }
      const { messageId } = await send(accountId, { requestId, conversationId }, event);
      return { message_id: text(messageId), delivery: 'confirmed' };
    });
  };
}

export const bridgeCommands: DesktopControlHandlers = {
  onWhatsAppSend: async ({ account_id, payload }) => {
    // Nobody is answered, so other commands don't wait for it.
    if (text(account_id)) void sendToBridge(text(account_id), payload);
  },

  onWhatsAppHistory: async ({ request_id, account_id, chat_id, limit, before }) => {
    const [requestId, accountId, chatId] = [text(request_id), text(account_id), text(chat_id)];
    if (!requestId || !accountId || !chatId) return;
    await answer(requestId, async () => ({
      messages: await fetchBridgeHistory(
        accountId,
        chatId,
        Number(limit) || undefined,
        isText(before) ? before : undefined,
      ),
    }));
  },

  onWeChatReply: onWeChat('wechat_reply', 'text', (accountId, to, event) =>
    sendReplyToBridge(accountId, { type: 'reply', ...to, text: text(event.text) }),
  ),

  onWeChatSendMedia: onWeChat('wechat_send_media', 'media_url', (accountId, to, { media_url, caption }) =>
    sendMediaToBridge(accountId, {
      type: 'send_media',
      ...to,
      url: text(media_url),
      caption: isText(caption) && caption ? caption : undefined,
    }),
  ),
};
