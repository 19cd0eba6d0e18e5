/** Menus of a right-click: editing commands on the page's texts, and the menu of a message between agents. */
import { clipboard, type DesktopWindow, type MenuItem, menus, type PageContextMenuParams } from '../../platform';
import { reportHandled } from '../../shared/report-handled';
import type { A2AMessageContextMenuRequest } from '../../shared/types';
import { registerBridgeHandler } from '../bridge-handler';
import { getMainWindow } from '../main-window';

type TextContext = Pick<PageContextMenuParams, 'formControlType' | 'isEditable' | 'selectionText' | 'editFlags'>;

const hasSelection = (text: string): boolean => text.trim() !== '';

const editableTextMenu = (can: TextContext['editFlags']): MenuItem[] => [
  { command: 'undo', enabled: can.canUndo },
  { command: 'redo', enabled: can.canRedo },
  { type: 'separator' },
  { command: 'cut', enabled: can.canCut },
  { command: 'copy', enabled: can.canCopy },
  { command: 'paste', enabled: can.canPaste },
  { type: 'separator' },
  { command: 'selectAll', enabled: can.canSelectAll },
];

export function buildTextContextMenuTemplate(context: TextContext): MenuItem[] {
  if (context.formControlType === 'input-password') return [];
  if (context.isEditable) return editableTextMenu(context.editFlags);
  return hasSelection(context.selectionText) ? [{ command: 'copy', enabled: context.editFlags.canCopy }] : [];
}

export function installTextContextMenu(window: DesktopWindow): void {
  window.page.onContextMenu((params) => {
    const items = buildTextContextMenuTemplate(params);
    if (items.length) menus.popup(window, items, { x: params.x, y: params.y });
  });
}

export function buildA2AMessageContextMenuTemplate(
  request: A2AMessageContextMenuRequest,
  onReply: () => void,
): MenuItem[] {
  const text = request.selectedText || request.copyText;
  const replyLabel = request.replyLabel?.trim();
  const items: MenuItem[] = [];
  if (text) items.push({ label: 'Copy', onClick: () => copy(text) });
  if (replyLabel) items.push({ label: replyLabel, onClick: onReply });
  return items;
}

function copy(text: string): void {
  clipboard.writeText(text).catch((error: unknown) => {
    reportHandled(error);
    console.error('[context-menu] Failed to copy:', error);
  });
}

export function registerA2AMessageContextMenu(): void {
  registerBridgeHandler('a2a:showMessageContextMenu', (sender, request) => {
    const messageId = request.messageId.trim();
    const window = getMainWindow();
    if (!messageId || !window) return;
    const reply = () => sender.push('a2a:message-context-menu-reply', { messageId });
    const items = buildA2AMessageContextMenuTemplate(request, reply);
    if (items.length) menus.popup(window, items);
  });
}
