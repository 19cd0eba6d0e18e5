/**
 * Where the keys go while a decision waits. A card takes them only from an empty composer or from nowhere, gives
 * letters back to the composer, and leaves the focus there when it goes. Numbers and arrows choose; only Enter, or
 * Space on a choice reached by arrows, answers.
 */
import type { KeyboardEvent } from 'react';
import { isImeComposing } from '../../../lib/keys';

const composer = () => document.querySelector<HTMLTextAreaElement>('textarea[aria-label="Message to the agent"]');

export function takeKeys(card: HTMLElement): void {
  const active = document.activeElement;
  const field = composer();
  const isFree = !active || active === document.body || (active === field && !field?.value);
  if (isFree) card.focus({ preventScroll: true });
}

/** To be called while the card still stands in the page. */
export function giveKeysBack(card: HTMLElement): void {
  if (!card.contains(document.activeElement)) return;
  const field = composer();
  const next = [...document.querySelectorAll<HTMLElement>('[data-decision]')].find((other) => other !== card);
  const target = field?.value ? field : (next ?? field);
  target?.focus({ preventScroll: true });
}

const choicesIn = (element: Element) => [
  ...element.querySelectorAll<HTMLElement>('button[data-choice]:not(:disabled)'),
];

/** Moves on to what stands behind an answered question. */
export function focusNextChoice(from: Element): void {
  const card = from.closest('[data-decision]');
  const group = from.closest('[data-choices]');
  const isBehind = (choice: Element) => from.compareDocumentPosition(choice) & Node.DOCUMENT_POSITION_FOLLOWING;
  const next = card && choicesIn(card).find((choice) => isBehind(choice) && !group?.contains(choice));
  next?.focus();
}

/** The number typed last and the choice that it went to; it may yet prove to be the beginning of a message. */
let numbered: { digit: string; choice: HTMLElement } | null = null;

const STEPS: Record<string, 1 | -1> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

export function onDecisionKey(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: card } = event;
  const target = event.target as HTMLElement;
  if (event.ctrlKey || event.metaKey || event.altKey || isImeComposing(event)) return;
  const isTyping = target.matches('input');
  const isHandled =
    key === 'Escape'
      ? leave()
      : key in STEPS
        ? step(card, target, STEPS[key]!, isTyping && /Left|Right/.test(key))
        : // A key held down since the message before must not answer.
          (key === 'Enter' && event.repeat) || (!isTyping && key.length === 1 && type(card, target, key));
  if (!isHandled) return;
  event.preventDefault();
  event.stopPropagation();
}

function leave(): boolean {
  composer()?.focus({ preventScroll: true });
  return true;
}

/** Long texts inside the card keep the arrows for scrolling. */
function step(card: HTMLElement, from: HTMLElement, direction: 1 | -1, movesCaret: boolean): boolean {
  if (movesCaret || (from !== card && !from.matches('[data-choice], input'))) return false;
  const places = [...card.querySelectorAll<HTMLElement>('[data-choice]:not(:disabled), input')];
  const start = from === card && direction < 0 ? places.length : places.indexOf(from);
  places[start + direction]?.focus();
  return true;
}

function type(card: HTMLElement, from: HTMLElement, key: string): boolean {
  const group = from.closest('[data-choices]') ?? card.querySelector('[data-choices]');
  const choice = /[1-9]/.test(key) && group ? choicesIn(group)[Number(key) - 1] : undefined;
  if (choice) {
    numbered = { digit: key, choice };
    choice.focus();
    return true;
  }
  const begun = numbered?.choice === from ? numbered.digit : '';
  numbered = null;
  if (key === ' ' && !begun) return false;
  // The user is writing a message: this key lands in the composer, behind the number that came before it.
  composer()?.focus({ preventScroll: true });
  if (begun) document.execCommand('insertText', false, begun);
  return false;
}
