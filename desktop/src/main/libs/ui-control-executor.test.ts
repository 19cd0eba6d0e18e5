/*
 * Runs commands against a real window and checks both the posted answers and the state of the
 * page. The backend client and the main window are replaced: answers gather in one list, and the
 * executor gets whatever window the shared holder contains. All tests use the same page in order,
 * and the last one removes the panel and then the window, so it has to stay last.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../../platform/types';

/**
 * Mock factories are lifted above the imports, so the state they use has to be created up there
 * too.
 */
const { posted, shown } = vi.hoisted(() => ({
  posted: [] as Record<string, unknown>[],
  shown: { window: null as DesktopWindow | null },
}));
vi.mock('./backend-client', () => ({
  backendFetch: async (_path: string, { body }: { body: Record<string, unknown> }) => void posted.push(body),
}));
vi.mock('../main-window', () => ({ getMainWindow: () => shown.window }));

const folder = mkdtempSync(join(tmpdir(), 'kavu-control-'));
// Set before the dynamic imports below, so that the platform modules find these values already
// when they load.
vi.stubEnv('KAVU_USER_DATA', join(folder, 'data'));
vi.stubEnv('KAVU_HEADLESS', '1');
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

const { createWindow } = await import('../../platform');
const { removeProfile } = await import('../../platform/remove-profile');
const { executeUIControlCommand } = await import('./ui-control-executor');

/**
 * The fractional corner tests the rounding. The first button lies outside the panel and the hidden
 * one has no size, so neither may appear in the panel's list.
 */
const PAGE = `<!doctype html><body style="margin:0"><button title="Outside">Go</button>
  <div id="right-panel" style="position:absolute;left:300.4px;top:60.6px;width:200px;height:100px">
    <input id="name" style="position:absolute;left:10px;top:20px;width:80px;height:20px" aria-label="Name">
    <button hidden>Hidden</button>
  </div>`;

beforeAll(async () => {
  const window = await createWindow({
    ...{ width: 1200, height: 800, minWidth: 900, minHeight: 600 },
    ...{ backgroundColor: '#fff', title: 'Test', bridgeScript: '', titleBar: 'default' },
  });
  writeFileSync(join(folder, 'page.html'), PAGE);
  await window.page.loadFile(join(folder, 'page.html'));
  shown.window = window;
});
afterAll(() => removeProfile(folder));

/**
 * Takes the answer off the list, so each command is judged by its own.
 */
const run = async (scope: string, action: string, params: Record<string, unknown> = {}) => {
  await executeUIControlCommand({ requestId: 'r', threadId: 't', scope, action, params });
  return posted.pop() as { success: boolean; error?: string; data: Record<string, unknown> };
};
const evaluate = (script: string) => shown.window!.page.evaluate(script);

test('the panel is seen and used from its own corner, whatever its selector holds', async () => {
  expect((await run('panel', 'read_elements')).data.elements).toEqual([
    { tag: 'input', text: '', label: 'Name', x: 10, y: 20, width: expect.any(Number), height: expect.any(Number) },
  ]);
  // The field starts at 10, 20 within the panel, so this point hits it; in the window it is 320,
  // 91 after rounding.
  await run('panel', 'click', { x: 20, y: 30 });
  await run('panel', 'type', { text: 'Ada' });
  expect(await evaluate('document.activeElement.value')).toBe('Ada');
  // Without focus, the next text can reach the field only through the selector.
  await evaluate('document.activeElement.blur()');
  // The quote is stripped, which leaves "#name".
  await run('panel', 'type', { text: '!', selector: "#na'me" });
  expect(await evaluate("document.getElementById('name').value")).toContain('!');
  // Pasted raw into a template literal, this text would end it and run as script; it has to remain
  // a mere string.
  await run('panel', 'type', { text: '', selector: 'x`);\nglobalThis.broken = true;//' });
  expect(await evaluate('globalThis.broken === true')).toBe(false);
});

// Covers a format in capitals, a width given as text and a quality below the range, which is
// raised to 1.
test.each([
  [{ format: 'PNG' }, 'image/png', 1200],
  [{ max_width: '600', quality: 0 }, 'image/jpeg', 600],
])('a picture of the window with %o', async (params, media_type, width) => {
  const { data } = await run('full', 'screenshot', params);
  expect(data).toMatchObject({ media_type, width });
  const image = Buffer.from(String(data.image), 'base64');
  // A PNG holds its width as a big-endian number at byte 16, after the signature and the header
  // chunk's length and type.
  if (media_type === 'image/png') expect(image.readUInt32BE(16)).toBe(width);
});

test('what cannot be done is said', async () => {
  expect(await run('full', 'dance')).toMatchObject({ success: false, error: 'Unknown action: dance' });
  await evaluate("document.getElementById('right-panel').remove()");
  // The panel is looked for before the action is examined, so its absence is what gets reported.
  expect((await run('panel', 'dance')).error).toBe('Right panel not found or not visible');
  shown.window = null;
  expect(await run('full', 'click')).toEqual({
    ...{ request_id: 'r', thread_id: 't', success: false, data: {} },
    error: 'Error: No browser window available',
  });
});
