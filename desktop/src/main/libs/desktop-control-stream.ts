/** The stream of commands that only this computer can carry out. */
import { backendStream, pathSegment } from './backend-client';
import { readCommandStream } from './event-stream';

/** Each receives its command's record whole; the next command waits until it is done. */
export type DesktopControlHandlers = Partial<
  Record<
    | 'onSpawnWorkspace'
    | 'onPendingConversation'
    | 'onWhatsAppSend'
    | 'onWhatsAppHistory'
    | 'onWeChatReply'
    | 'onWeChatSendMedia',
    (command: Record<string, unknown>) => Promise<void>
  >
>;

const handlerNames: Record<string, keyof DesktopControlHandlers> = {
  spawn_workspace: 'onSpawnWorkspace',
  pending_conversation: 'onPendingConversation',
  whatsapp_send: 'onWhatsAppSend',
  whatsapp_history: 'onWhatsAppHistory',
  wechat_reply: 'onWeChatReply',
  wechat_send_media: 'onWeChatSendMedia',
};

export const startDesktopControlStream = (machineId: string, signal: AbortSignal): Promise<Response> =>
  backendStream(`/api/desktop/control/events/${pathSegment(machineId)}`, {
    signal,
    fallback: 'Failed to start desktop control stream',
  });

export const processDesktopControlSSE = (
  response: Response,
  handlers: DesktopControlHandlers,
  signal: AbortSignal,
): Promise<void> =>
  readCommandStream(response, signal, 'No response body for desktop control SSE', (name, command) => {
    const handler = Object.hasOwn(handlerNames, name) ? handlers[handlerNames[name]!] : undefined;
    return handler?.(command as Record<string, unknown>);
  });
