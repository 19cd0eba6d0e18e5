/**
 * Lets an agent see and operate the application's own window, one command at a time. Nothing hands it commands yet:
 * whoever does must pass on only those that name this client.
 */
import type { WindowPage } from '../../platform/types';
import { reportHandled } from '../../shared/report-handled';
import type { Fields } from '../../shared/values';
import { getMainWindow } from '../main-window';
import { backendFetch } from './backend-client';

export interface UiControlCommand {
  requestId: string;
  threadId: string;
  /** "full" for the whole window; anything else means the right panel. */
  scope: string;
  /** "screenshot", "click", "type", "key" or "read_elements". */
  action: string;
  /**
   * Arrives unchecked; each action converts the values it needs.
   */
  params: Fields;
}

interface UiControlResult {
  success: boolean;
  data: object;
  error?: string;
}

/**
 * A rectangle in the window's CSS pixels.
 */
interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

const DONE: UiControlResult = { success: true, data: {} };
const refused = (error: string): UiControlResult => ({ success: false, data: {}, error });

/** Never fails: the agent is told what went wrong. */
export async function executeUIControlCommand({
  requestId,
  threadId,
  scope,
  action,
  params,
}: UiControlCommand): Promise<void> {
  // The ids go back with every result, successful or refused.
  const post = (result: UiControlResult) =>
    backendFetch('/api/ui-control/response', {
      method: 'POST',
      body: { request_id: requestId, thread_id: threadId, ...result },
    });
  try {
    const page = getMainWindow()?.page;
    if (!page) throw new Error('No browser window available');
    // The post is inside the try as well: if it fails, a refusal is sent as a second attempt, even
    // though the action itself was carried out.
    await post(await (scope === 'full' ? handleFullScope : handlePanelScope)(page, action, params));
  } catch (error) {
    reportHandled(error);
    console.error('[ui-control-executor] Command failed:', error);
    // A failure here is only logged, which keeps the returned promise from rejecting.
    await post(refused(String(error))).catch((failure) => {
      reportHandled(failure);
      console.error('[ui-control-executor] Failed to post error response:', failure);
    });
  }
}

async function handleFullScope(page: WindowPage, action: string, params: Fields): Promise<UiControlResult> {
  // Measured anew for each command, so a resized window is followed.
  const whole = (await page.evaluate('({ x: 0, y: 0, width: innerWidth, height: innerHeight })')) as Area;
  return act(page, whole, 'document', action, params);
}

/**
 * Script text, not an element: it is pasted into the expressions that the page evaluates.
 */
const PANEL = "document.getElementById('right-panel')";

async function handlePanelScope(page: WindowPage, action: string, params: Fields): Promise<UiControlResult> {
  // A missing panel falls back to the empty default and a hidden one measures 0 wide; both give a
  // falsy result and are refused below.
  const panel = (await page.evaluate(
    `(({ x, y, width, height } = {}) => width && { x, y, width, height })(${PANEL}?.getBoundingClientRect())`,
  )) as Area | undefined;
  if (!panel) return refused('Right panel not found or not visible');
  if (action === 'type' && params.selector) {
    // Attribute values lose their quotes, so [name="q"] becomes [name=q]. JSON.stringify then
    // turns the rest into one string literal of the script.
    const selector = String(params.selector).replace(/['"\\]/g, '');
    await page.evaluate(`${PANEL}.querySelector(${JSON.stringify(selector)})?.focus()`);
  }
  return act(page, panel, PANEL, action, params);
}

/** Points count from the area's corner. */
async function act(
  page: WindowPage,
  area: Area,
  root: string,
  action: string,
  params: Fields,
): Promise<UiControlResult> {
  switch (action) {
    case 'screenshot':
      return takePicture(page, area, params);
    case 'click':
      // The corner is added before rounding: 300.4 and 20 give 320.
      await page.click(Math.round(area.x + Number(params.x)), Math.round(area.y + Number(params.y)));
      return DONE;
    case 'type':
      // Goes to whatever has the focus; a missing text inserts nothing.
      await page.insertText(String(params.text ?? ''));
      return DONE;
    case 'key':
      await page.pressKey(String(params.key), (params.modifiers ?? []) as Parameters<WindowPage['pressKey']>[1]);
      return DONE;
    case 'read_elements':
      // The function travels as source text, so it must not use anything from this module. The
      // root is pasted in as an expression and becomes an element or the document there.
      return {
        success: true,
        data: { elements: await page.evaluate(`(${findElements})(${root}, ${area.x}, ${area.y})`) },
      };
    default:
      return refused(`Unknown action: ${action}`);
  }
}

async function takePicture(page: WindowPage, area: Area, params: Fields): Promise<UiControlResult> {
  const format = String(params.format ?? 'jpeg').toLowerCase() === 'png' ? 'png' : 'jpeg';
  const maxWidth = numberWithin(params.max_width, 4096, 1280);
  // The area is in CSS pixels, the picture in device pixels; the density converts between them.
  const density = (await page.evaluate('devicePixelRatio')) as number;
  const [x, y, width, height] = [area.x, area.y, area.width, area.height].map(Math.round) as [
    number,
    number,
    number,
    number,
  ];
  // Shrinks but never enlarges. An area 1200 wide at density 2 has 2400 device pixels, so a limit
  // of 1280 gives a scale of about 0.53; at density 1 it stays at 1.
  const scale = Math.min(1, maxWidth / (width * density));
  const picture = await page.screenshot({
    format,
    ...(format === 'jpeg' ? { quality: numberWithin(params.quality, 100, 80) } : {}),
    clip: { x, y, width, height, scale },
  });
  // Calculated, not read from the picture: 1200 by 800 in that example comes out as 1280 by 853.
  const size = { width: Math.round(width * density * scale), height: Math.round(height * density * scale) };
  return { success: true, data: { image: picture.toString('base64'), media_type: `image/${format}`, ...size } };
}

/** A whole number from 1 on; a text that holds one counts as well. */
function numberWithin(value: unknown, most: number, usual: number): number {
  // Undefined and texts like "wide" lead to the usual value, but null counts as 0 and is raised to
  // 1. With a maximum of 4096, 5000 becomes 4096.
  const number = value === undefined ? Number.NaN : Number(value);
  return Number.isFinite(number) ? Math.round(Math.min(most, Math.max(1, number))) : usual;
}

/** Runs in the page. */
function findElements(root: ParentNode, left: number, top: number) {
  // Elements come in document order, and one that matches several of the selectors is listed once.
  return [...root.querySelectorAll('a, button, input, select, textarea, [role=button], [tabindex]')].flatMap(
    (element) => {
      // Relative to the viewport; subtracting the area's corner below gives coordinates that a
      // click in the same scope accepts.
      const { x, y, width, height } = element.getBoundingClientRect();
      // Elements that are not displayed measure 0, and flatMap drops the empty array.
      if (width <= 0 || height <= 0) return [];
      return {
        tag: element.tagName.toLowerCase(),
        text: (element.textContent ?? '').trim().slice(0, 100),
        label: element.getAttribute('aria-label') || element.getAttribute('title') || undefined,
        x: Math.round(x - left),
        y: Math.round(y - top),
        width: Math.round(width),
        height: Math.round(height),
      };
    },
  );
}
