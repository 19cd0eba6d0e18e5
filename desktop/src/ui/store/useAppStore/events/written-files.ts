import type { SessionMessage, ToolUseBlock } from '../../../../shared/types';
import { usePanelStore } from '../../usePanelStore';

/** Reads the open file tabs again that an agent's Write or Edit concerns, at the call and when it has ended. */
export function refreshWrittenFiles(
  sessionId: string,
  isOpen: boolean,
  message: SessionMessage,
  messages: SessionMessage[],
): void {
  refreshFiles(sessionId, isOpen, () => writtenPaths(message, messages));
}

/** Reads the open tabs of some files again. One file may stand in several: the agent's and the user's own. */
export function refreshFiles(sessionId: string, isOpen: boolean, listWritten: () => string[]): void {
  const { jsonTabs, adHocFileTabs, refreshFileTab, refreshAdHocFile } = usePanelStore.getState();
  // The panel has the agent's tabs of the open session alone.
  const agentTabs = jsonTabs.filter(({ type, path }) => isOpen && type === 'file' && path);
  const ownTabs = adHocFileTabs.filter(({ type, threadId }) => type === 'file' && threadId === sessionId);
  if (agentTabs.length + ownTabs.length === 0) return;

  for (const written of listWritten()) {
    for (const tab of agentTabs) {
      if (written.endsWith(tab.path!)) void refreshFileTab(tab.id, tab.workspace, sessionId);
    }
    for (const tab of ownTabs) {
      if (written === tab.absolutePath || written.endsWith(tab.path)) void refreshAdHocFile(tab.id);
    }
  }
}

function writtenPaths(message: SessionMessage, messages: SessionMessage[]): string[] {
  if (message.type === 'assistant') return toolUses(message).flatMap(writtenPath);
  if (message.type !== 'user') return [];
  const ended = new Set(
    message.message.content.flatMap((block) => (block.type === 'tool_result' ? block.tool_use_id : [])),
  );
  const call = messages.findLast((earlier) => toolUses(earlier).some(({ id }) => ended.has(id)));
  return call ? toolUses(call).flatMap((block) => (ended.has(block.id) ? writtenPath(block) : [])) : [];
}

const toolUses = (message: SessionMessage): ToolUseBlock[] =>
  message.type === 'assistant' ? (message.message?.content ?? []).filter((block) => block.type === 'tool_use') : [];

function writtenPath({ name, input }: ToolUseBlock): string[] {
  if (name !== 'Write' && name !== 'Edit') return [];
  // Agents of different kinds name it differently.
  const path = input?.file_path ?? input?.path;
  return typeof path === 'string' ? [path] : [];
}
