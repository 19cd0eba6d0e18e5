/*
 * Turns real input and the page's return to the foreground into `user_active` events. The queue
 * behind `analyticsClient` drops those that come too soon, so the handlers keep no clock. One
 * abort signal holds all listeners, and the returned function removes them together.
 */
import { analyticsClient, isPageActive } from './client';

/** Notes that a person is at work: at most one event in five minutes, whatever they press. */
export function installActivityTracking(): () => void {
  let wasActive = isPageActive();
  const removal = new AbortController();
  const { signal } = removal;

  const onInput = (event: Event) => {
    const isRepeat = event instanceof KeyboardEvent && event.repeat;
    if (event.isTrusted && !isRepeat && isPageActive()) analyticsClient.track('user_active');
  };
  const onChange = (event: Event) => {
    const isActive = isPageActive();
    if (event.isTrusted && isActive && !wasActive) {
      analyticsClient.track('user_active');
      void analyticsClient.flush();
    }
    // Focus and visibility often change together; with the state remembered, only the first of the
    // two events counts as a return.
    wasActive = isActive;
  };

  window.addEventListener('pointerdown', onInput, { capture: true, signal });
  window.addEventListener('keydown', onInput, { capture: true, signal });
  window.addEventListener('wheel', onInput, { capture: true, passive: true, signal });
  window.addEventListener('focus', onChange, { signal });
  window.addEventListener('blur', onChange, { signal });
  document.addEventListener('visibilitychange', onChange, { signal });
  window.addEventListener('online', () => void analyticsClient.flush(), { signal });
  return () => removal.abort();
}
