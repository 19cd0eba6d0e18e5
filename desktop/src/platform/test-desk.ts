/**
 * A stand-in for the person at the desk, in tests of an unpackaged build. Where KAVU_TEST_DESK holds an address,
 * all that would wait for a person or leave the application is sent there as JSON by POST, and answered as JSON:
 *
 * | Message | Answer |
 * |---|---|
 * | {kind: 'error' or 'warning', title, message, detail?, button?} | {} |
 * | {kind: 'save-path', defaultPath?, filter?} | {path: text or null} |
 * | {kind: 'folder', defaultPath?} | {path: text or null} |
 * | {kind: 'open-address', url} | {} or {error: text} |
 * | {kind: 'open-path', path}, {kind: 'show-in-folder', path} | {} or {error: text} |
 * | {kind: 'share', path} | {supported, completed} |
 * | {kind: 'menu', items: [{label, enabled} or {separator: true}]} | {choice: label or null}, or {} to have the menu drawn |
 */
import { isPackaged } from './folders';

export type DeskMessage = { kind: string; [field: string]: unknown };

/** Null where a real person sits at the desk. */
export async function askTestDesk<Answer = Record<string, unknown>>(message: DeskMessage): Promise<Answer | null> {
  const address = process.env.KAVU_TEST_DESK;
  if (isPackaged || !address) return null;
  const reply = await fetch(address, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(message),
  });
  return (await reply.json()) as Answer;
}
