/**
 * What the window must know of its page, and the browser's habits that an application does without. The function
 * is sent to the browser as text and runs in a world of its own, which the page's scripts cannot reach, so it must
 * stand alone: nothing from outside it can be used.
 */
import type { SendToWindow } from './page-messages';

export function watchPage(send: SendToWindow): void {
  // The window itself: focus, place, appearance.
  let lastBounds = '';
  const sendBounds = () => {
    const bounds = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    // A page that loads before its window is drawn has no size yet.
    if (!outerWidth || JSON.stringify(bounds) === lastBounds) return;
    lastBounds = JSON.stringify(bounds);
    send({ kind: 'bounds', bounds });
  };
  addEventListener('focus', (event) => {
    if (event.target !== window) return;
    send({ kind: 'focus' });
    sendBounds();
  });
  addEventListener('resize', sendBounds);
  // Moving a window tells its page nothing; the pointer comes back into it soon after.
  document.addEventListener('mouseenter', sendBounds);
  document.addEventListener('visibilitychange', () => send({ kind: 'visibility' }));
  const darkness = matchMedia('(prefers-color-scheme: dark)');
  darkness.addEventListener('change', () => send({ kind: 'appearance', dark: darkness.matches }));
  send({ kind: 'appearance', dark: darkness.matches });
  sendBounds();

  /** Runs after every listener of the page, so that the page's own wish counts first. */
  function afterPage<Name extends keyof WindowEventMap>(name: Name, act: (event: WindowEventMap[Name]) => void): void {
    const last = (event: WindowEventMap[Name]) => {
      if (!event.defaultPrevented) act(event);
    };
    addEventListener(
      name,
      () => {
        removeEventListener(name, last as EventListener);
        addEventListener(name, last as EventListener);
      },
      true,
    );
  }
  const elementOf = (event: Event) =>
    event.composedPath().find((part) => part instanceof Element) as Element | undefined;

  // Links lead out of the application, except within the page.
  function followLink(event: MouseEvent): void {
    const link = event.composedPath().find((part) => part instanceof HTMLAnchorElement && part.href);
    if (!(link instanceof HTMLAnchorElement) || link.hasAttribute('download')) return;
    const isWithinPage = link.href.split('#')[0] === location.href.split('#')[0];
    if (isWithinPage && link.hash && event.type === 'click' && !event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    if (!isWithinPage) send({ kind: 'open', url: link.href });
  }
  afterPage('click', followLink);
  afterPage('auxclick', (event) => {
    if (event.button === 1) followLink(event);
  });

  // A file or link that is dropped beside its target would be opened in place of the page.
  function refuseDrop(event: DragEvent): void {
    const target = elementOf(event);
    const types = event.dataTransfer?.types ?? [];
    if (target instanceof HTMLInputElement && target.type === 'file') return;
    if (!types.includes('Files') && isEditable(target)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  }
  afterPage('dragover', refuseDrop);
  afterPage('drop', refuseDrop);

  // Keys that belong to a browser and not to this application: new windows, bookmarks, source, printing.
  const isMac = navigator.platform.startsWith('Mac');
  afterPage('keydown', (event) => {
    const primary = isMac ? event.metaKey : event.ctrlKey;
    // The browser goes by this number, which names the Latin letter on a Greek or Cyrillic keyboard too.
    const letter = String.fromCharCode(event.keyCode);
    if (primary && !event.altKey && 'NTPSOUJHDEKL'.includes(letter)) event.preventDefault();
  });

  function isEditable(element: Element | undefined): boolean {
    if (element instanceof HTMLInputElement) {
      const hasText = /^(text|search|url|tel|email|password|number|date|time|month|week|datetime-local)$/;
      return hasText.test(element.type) && !element.readOnly && !element.disabled;
    }
    if (element instanceof HTMLTextAreaElement) return !element.readOnly && !element.disabled;
    return element instanceof HTMLElement && element.isContentEditable;
  }

  function controlType(element: Element | undefined): string {
    if (element instanceof HTMLInputElement) return `input-${element.type}`;
    if (element instanceof HTMLTextAreaElement) return 'text-area';
    return 'none';
  }

  function selectedText(element: Element | undefined): string {
    const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
    // A field for an e-mail address or a number has a selection, but doesn't say where it begins.
    if (isField && element.selectionStart !== null) {
      return element.value.slice(element.selectionStart, element.selectionEnd ?? 0);
    }
    return getSelection()?.toString() ?? '';
  }

  afterPage('contextmenu', (event) => {
    event.preventDefault();
    const element = elementOf(event);
    const editable = isEditable(element);
    const selectionText = selectedText(element);
    const isSelected = selectionText !== '';
    const isSecret = controlType(element) === 'input-password';
    const canDo = (command: string) => editable && document.queryCommandEnabled(command);
    send({
      kind: 'context-menu',
      params: {
        formControlType: controlType(element),
        isEditable: editable,
        selectionText,
        editFlags: {
          canUndo: canDo('undo'),
          canRedo: canDo('redo'),
          canCut: editable && isSelected && !isSecret,
          canCopy: isSelected && !isSecret,
          canPaste: editable,
          canSelectAll: true,
        },
        x: event.clientX,
        y: event.clientY,
      },
    });
  });
}
