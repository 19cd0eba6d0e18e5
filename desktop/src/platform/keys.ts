/*
 * Translates key names and modifier names into the values that the DevTools protocol expects for
 * key events. Short names are replaced first, then the key is looked for among the named keys, the
 * function keys and at last the single characters; a name that fits none of them throws.
 */
import type { Protocol } from 'devtools-protocol';

type KeyEvent = Omit<Protocol.Input.DispatchKeyEventRequest, 'type'>;

/**
 * Only a key with a text types something; the others just act.
 */
const NAMED: Record<string, [code: number, text?: string]> = {
  Enter: [13, '\r'],
  Tab: [9],
  Escape: [27],
  Backspace: [8],
  Delete: [46],
  Insert: [45],
  Home: [36],
  End: [35],
  PageUp: [33],
  PageDown: [34],
  ArrowLeft: [37],
  ArrowUp: [38],
  ArrowRight: [39],
  ArrowDown: [40],
  Shift: [16],
  Control: [17],
  Alt: [18],
  Meta: [91],
};
const OTHER_NAMES: Record<string, string> = {
  Return: 'Enter',
  Esc: 'Escape',
  Left: 'ArrowLeft',
  Up: 'ArrowUp',
  Right: 'ArrowRight',
  Down: 'ArrowDown',
  Space: ' ',
};

/** A key by the name that the page sees (`KeyboardEvent.key`), or a short form of it. */
export function keyEvent(name: string): KeyEvent {
  const key = OTHER_NAMES[name] ?? name;
  const named = NAMED[key];
  if (named) return { key, code: key, windowsVirtualKeyCode: named[0], text: named[1] };
  // F1 to F24 have consecutive codes: F5 gives 111 + 5 = 116.
  const functionKey = /^F([1-9]|1\d|2[0-4])$/.exec(key)?.[1];
  if (functionKey) return { key, code: key, windowsVirtualKeyCode: 111 + Number(functionKey) };
  // Spreading counts whole code points, so an emoji of two UTF-16 units still passes as one
  // character.
  if ([...key].length !== 1) throw new Error(`There is no key called "${name}"`);
  const upper = key.toUpperCase();
  // 'a' and 'A' share 'KeyA' and code 65; only key and text keep the case.
  if (/^[A-Z]$/.test(upper)) return { key, code: `Key${upper}`, windowsVirtualKeyCode: upper.charCodeAt(0), text: key };
  if (/^\d$/.test(key)) return { key, code: `Digit${key}`, windowsVirtualKeyCode: key.charCodeAt(0), text: key };
  // A character such as 'é' has no known key here, so its text alone carries it.
  return { key, code: key === ' ' ? 'Space' : '', windowsVirtualKeyCode: key === ' ' ? 32 : 0, text: key };
}

const BITS = { alt: 1, control: 2, meta: 4, shift: 8 };

/**
 * Control and shift give 2 | 8 = 10; a modifier named twice changes nothing.
 */
export const modifierBits = (modifiers: (keyof typeof BITS)[]): number =>
  modifiers.reduce((sum, modifier) => sum | BITS[modifier], 0);
