import { expect, test, vi } from 'vitest';

vi.mock('../../platform', () => ({ clipboard: {}, menus: {} }));
vi.mock('../bridge-handler', () => ({ registerBridgeHandler: () => undefined }));

const { buildA2AMessageContextMenuTemplate, buildTextContextMenuTemplate } = await import('./context-menu');

const editFlags = { canUndo: false, canRedo: true, canCut: true, canCopy: true, canPaste: true, canSelectAll: true };

test.each([
  ['a password, even selected', { formControlType: 'input-password', isEditable: true, selectionText: 'x' }, 0],
  ['a text field', { formControlType: 'input-text', isEditable: true, selectionText: '' }, 8],
  ['selected text', { formControlType: 'none', isEditable: false, selectionText: 'words' }, 1],
  ['selected blanks', { formControlType: 'none', isEditable: false, selectionText: '  ' }, 0],
])('%s', (_name, context, count) => {
  expect(buildTextContextMenuTemplate({ ...context, editFlags })).toHaveLength(count);
});

test.each([
  ['all of it', { copyText: 'all', selectedText: '', replyLabel: ' Reply ' }, ['Copy', 'Reply']],
  ['no text and no reply', { copyText: '', selectedText: '', replyLabel: null }, []],
])('a message menu for %s', (_name, request, labels) => {
  const items = buildA2AMessageContextMenuTemplate({ messageId: 'm', ...request }, () => undefined);
  expect(items.map((item) => 'label' in item && item.label)).toEqual(labels);
});
