/**
 * Where the keys go while a decision waits. A card takes them only in a pause, from an empty composer or from nowhere,
 * gives letters back to the composer, and leaves the focus there when it goes. Numbers and arrows choose; only Enter, or
 * Space on a choice reached by arrows, answers.
 */
import type { KeyboardEvent as ReactKeyboardEvent } from 'react';
import { isImeComposing } from '../../../lib/keys';
import { isLowWindow } from '../../../lib/room';

const composer = () => document.querySelector<HTMLTextAreaElement>('textarea[aria-label="Message to the agent"]');

/** Longer than the pause between two keys of someone who writes. */
const PAUSE_MS = 600;

/**
 * Takes the keys once none has been pressed for a while: those that come as the card comes up were meant for what the
 * user looked at before. Gives the call that ends the wait.
 */
export function takeKeysInPause(card: HTMLElement): () => void {
  let pause: ReturnType<typeof setTimeout>;
  const wait = () => {
    clearTimeout(pause);
    pause = setTimeout(() => {
      end();
      takeKeys(card);
    }, PAUSE_MS);
  };
  const end = () => {
    clearTimeout(pause);
    document.removeEventListener('keydown', wait, true);
    document.removeEventListener('pointerdown', end, true);
  };
  document.addEventListener('keydown', wait, true);
  // Who takes up the mouse puts the caret where they want it.
  document.addEventListener('pointerdown', end, true);
  wait();
  return end;
}

function takeKeys(card: HTMLElement): void {
  const active = document.activeElement;
  const field = composer();
  const isFree = !active || active === document.body || (active === field && !field?.value);
  if (!isFree) return;
  card.focus({ preventScroll: true });
  // What is asked comes before the answers.
  if (isLowWindow()) card.scrollIntoView({ block: 'start' });
}

/** To be called while the card still stands in the page. */
export function giveKeysBack(card: HTMLElement): void {
  if (!card.contains(document.activeElement)) return;
  if (!card.closest('[data-answered]')) restAnsweringKeys();
  const field = composer();
  const next = [...document.querySelectorAll<HTMLElement>('[data-decision]')].find((other) => other !== card);
  const target = field?.value ? field : (next ?? field);
  target?.focus({ preventScroll: true });
}

/** Longer than it takes to see that a card has gone, and to hold back the hand. */
const REST_MS = 1000;

/**
 * Another device was first with the answer that the user was about to give. What they still press of it must neither
 * become a message nor answer the next request; the first letter shows that they write.
 */
function restAnsweringKeys(): void {
  let rest: ReturnType<typeof setTimeout>;
  const end = () => document.removeEventListener('keydown', drop, true);
  const wait = () => {
    clearTimeout(rest);
    rest = setTimeout(end, REST_MS);
  };
  const drop = (event: KeyboardEvent) => {
    if (!/^([1-9 ]|Enter|Arrow.*)$/.test(event.key)) return end();
    event.preventDefault();
    event.stopPropagation();
    wait();
  };
  document.addEventListener('keydown', drop, true);
  wait();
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

export function onDecisionKey(event: ReactKeyboardEvent<HTMLElement>): void {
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
