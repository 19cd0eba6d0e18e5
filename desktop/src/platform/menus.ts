/*
 * Shows a popup menu in the page and carries out what was chosen. The items are reduced to labels
 * and states for drawing, while the items themselves stay here; the page answers with an index,
 * which leads back to the command or the click handler. The test desk can make the choice instead,
 * and then nothing is drawn.
 */
import { reportHandled } from '../shared/report-handled';
import { askTestDesk } from './test-desk';
import type { DesktopWindow, MenuItem, Menus, StandardCommand } from './types';
import { openWindow } from './window';

const LABELS: Record<StandardCommand, string> = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'Select All',
};

let lastId = 0;

export const menus: Menus = {
  popup(window, items, place) {
    show(window, items, place).catch((error) => {
      reportHandled(error);
      console.error('[menu] The menu could not be shown:', error);
    });
  },
};

async function show(window: DesktopWindow, items: MenuItem[], place?: { x: number; y: number }): Promise<void> {
  const { page, menuClosed } = openWindow(window);
  // A separator becomes null rather than being left out, so that an index means the same in both
  // lists.
  const entries = items.map((item) => {
    if ('type' in item) return null;
    const label = 'command' in item ? (item.label ?? LABELS[item.command]) : item.label;
    return { label, enabled: item.enabled ?? true };
  });
  const run = async (index: number) => {
    const item = items[index];
    if (!item || 'type' in item) return;
    if ('command' in item) await page.runCommand(item.command);
    else item.onClick();
  };

  const answer = await askTestDesk<{ choice?: string | null }>({
    kind: 'menu',
    items: entries.map((entry) => entry ?? { separator: true }),
  });
  if (answer && answer.choice !== undefined) {
    // A label that is unknown or disabled gives -1, for which nothing runs.
    return run(entries.findIndex((entry) => entry?.enabled && entry.label === answer.choice));
  }

  lastId += 1;
  const id = lastId;
  // Listening starts before the drawing, so that no answer is missed. Answers for other menus are
  // passed over by their id, and the first one for this menu ends the listening.
  const forget = menuClosed.add((menu) => {
    if (menu.id !== id) return;
    forget();
    if (menu.choice === null) return;
    run(menu.choice).catch((error) => {
      reportHandled(error);
      console.error('[menu] The command failed:', error);
    });
  });
  await page.drawMenu({ id, items: entries, place });
}
