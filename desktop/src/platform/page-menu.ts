/**
 * Draws a menu over the page. Like page-watch it is sent to the browser as text and must stand alone.
 *
 * The page keeps its focus and selection, for these are what the commands of a menu act on; while a menu is open
 * it takes all input before the page can see any of it. A listener, who follows the focus, is told in words.
 */
import type { DrawnMenu, SendToWindow } from './page-messages';

/**
 * Installs its listeners once for each document and leaves `openMenu` for the window to call.
 * Whatever ends a menu goes through `closeMenu`, which sends the id back with the choice, or with
 * null.
 */
export function drawMenus(send: SendToWindow): void {
  let pointer = { x: 0, y: 0 };
  // Null while no menu is open. `buttons` holds the entries without the separators, and `active`
  // is a position in it, or -1 when no entry is marked.
  let menu: {
    id: number;
    host: HTMLElement;
    root: ShadowRoot;
    buttons: HTMLElement[];
    said: HTMLElement;
    active: number;
  } | null = null;
  let swallowClick = false;

  function closeMenu(choice: number | null): void {
    if (!menu) return;
    const { id, host } = menu;
    // Cleared first, so a further call returns at the top and a menu is reported closed only once.
    menu = null;
    host.remove();
    for (const name of movements) removeEventListener(name, takeInput, true);
    send({ kind: 'menu-closed', id, choice });
  }

  function activate(index: number): void {
    if (!menu) return;
    menu.active = index;
    // An index of -1, from a pointer that is over no entry, matches no position: it clears the
    // mark and empties the spoken text.
    for (const [position, button] of menu.buttons.entries()) button.toggleAttribute('data-active', position === index);
    menu.said.textContent = menu.buttons[index]?.textContent ?? '';
  }

  function choose(index: number): void {
    const button = menu?.buttons[index];
    // A disabled entry or an index of -1 leaves the menu open. The choice counts separators: of
    // Cut, separator, Paste, the last is button 1 but choice 2.
    if (button?.getAttribute('aria-disabled') === 'false') closeMenu(Number(button.dataset.index));
  }

  function step(direction: 1 | -1, from = menu?.active ?? -1): void {
    const count = menu?.buttons.length ?? 0;
    // Adding the count keeps the sum from going negative. With three entries, down from 2 gives 6
    // % 3 = 0, and up from 0 gives 2 % 3 = 2. ArrowUp passes at least 0, so that with nothing
    // marked it begins at the last entry.
    activate((from + direction + count) % count);
  }

  function takeKey(key: string): void {
    if (!menu) return;
    if (key === 'Escape' || key === 'Tab') closeMenu(null);
    else if (key === 'ArrowDown') step(1);
    else if (key === 'ArrowUp') step(-1, Math.max(menu.active, 0));
    else if (key === 'Home') activate(0);
    else if (key === 'End') activate(menu.buttons.length - 1);
    else if (key === 'Enter' || key === ' ') choose(menu.active);
    else if (key.length === 1) {
      const { buttons, active } = menu;
      // The search begins after the marked entry and ends with it, so repeating a letter walks
      // through all its matches. With four entries and 1 marked, the order is 2, 3, 0, 1.
      const order = [...buttons.keys()].map((offset) => (active + 1 + offset) % buttons.length);
      const match = order.find((index) => buttons[index]?.textContent?.toLowerCase().startsWith(key.toLowerCase()));
      if (match !== undefined) activate(match);
    }
  }

  function takeInput(event: Event): void {
    if (event instanceof MouseEvent && (event.type === 'pointerdown' || event.type === 'contextmenu')) {
      pointer = { x: event.clientX, y: event.clientY };
    }
    // A new press ends the swallowing, even if the click of the last one never came.
    if (event.type === 'pointerdown') swallowClick = false;
    if (!menu) {
      // Only the rest of the press that closed a menu is kept from the page. A `contextmenu`
      // passes, so a right press beside an open menu can lead to the next one.
      if (!swallowClick || (event.type !== 'click' && event.type !== 'mousedown' && event.type !== 'mouseup')) return;
      if (event.type === 'click') swallowClick = false;
      event.stopImmediatePropagation();
      event.preventDefault();
      return;
    }
    event.stopImmediatePropagation();
    event.preventDefault();
    if (event instanceof KeyboardEvent) {
      if (event.type === 'keydown') takeKey(event.key);
      return;
    }
    if (!(event instanceof MouseEvent)) return;
    // Outside a closed shadow root an event names only its host, so the entry is found by its
    // coordinates.
    const hit = menu.root.elementFromPoint(event.clientX, event.clientY);
    const index = menu.buttons.indexOf(hit as HTMLElement);
    if (event.type === 'pointermove') activate(index);
    else if (event.type === 'click') choose(index);
    else if (event.type === 'pointerdown' && !(hit && menu.root.contains(hit))) {
      closeMenu(null);
      swallowClick = true;
    }
  }
  const inputs = 'keydown keyup keypress pointerdown pointerup mousedown mouseup click auxclick contextmenu'.split(' ');
  for (const name of inputs) addEventListener(name, takeInput, true);
  // A standing listener for these would slow down the page's scrolling.
  const movements = ['pointermove', 'mousemove', 'wheel'];
  addEventListener('blur', (event) => {
    if (event.target === window) closeMenu(null);
  });
  // The menu was placed by the old size of the window.
  addEventListener('resize', () => closeMenu(null));

  const style = `
    :host { all: initial; display: block; position: fixed; inset: 0 auto auto 0; margin: 0; border: 0; padding: 0; background: none;
      overflow: visible; pointer-events: auto; color-scheme: light dark;
      --raised: light-dark(#ffffff, #31312e); --line: light-dark(#e4e2dd, #3d3c39); --active: light-dark(#f5f4f2, #3d3c39);
      --ink: light-dark(#2e2d2b, #e0dfdb); --faint: light-dark(#8a877f, #817e77); }
    [role=menu] { min-width: 168px; max-width: 320px; padding: 4px; border: 1px solid var(--line); border-radius: 10px;
      background: var(--raised); box-shadow: 0 8px 24px rgb(0 0 0 / 16%); cursor: default; user-select: none;
      font: 13px/20px 'Inter Variable', Inter, system-ui, sans-serif; color: var(--ink); }
    [role=menuitem] { padding: 4px 10px; border-radius: 6px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
    [role=menuitem][data-active] { background: var(--active); }
    [aria-disabled=true] { color: var(--faint); }
    [role=status] { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
    [role=separator] { height: 1px; margin: 4px 10px; background: var(--line); }`;

  function openMenu({ id, items, place }: DrawnMenu): void {
    closeMenu(null);
    const host = document.createElement('div');
    const root = host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style);
    root.adoptedStyleSheets = [sheet];
    const list = document.createElement('div');
    list.setAttribute('role', 'menu');
    for (const [index, item] of items.entries()) {
      const entry = document.createElement('div');
      entry.setAttribute('role', item ? 'menuitem' : 'separator');
      if (item) {
        entry.textContent = item.label;
        entry.dataset.index = String(index);
        entry.setAttribute('aria-disabled', String(!item.enabled));
      }
      list.append(entry);
    }
    const said = document.createElement('div');
    said.setAttribute('role', 'status');
    root.append(list, said);
    // A manual popover lies above the page whatever its z-index, and the browser doesn't close it
    // by itself.
    host.popover = 'manual';
    document.documentElement.append(host);
    host.showPopover();
    const { x, y } = place ?? pointer;
    // Measured only now, for a popover that isn't shown has no size.
    const { width, height } = list.getBoundingClientRect();
    // Four pixels stay free at the edge: in a window 1000 wide, a menu of 200 asked for at 900
    // goes to 796. One that would pass the lower edge opens upwards from the point instead, but
    // never starts above 4.
    host.style.left = `${Math.max(4, Math.min(x, innerWidth - width - 4))}px`;
    host.style.top = `${Math.max(4, y + height + 4 > innerHeight ? y - height : y)}px`;
    const buttons = [...list.querySelectorAll<HTMLElement>('[role=menuitem]')];
    menu = { id, host, root, buttons, said, active: -1 };
    // Only what changes is read out.
    requestAnimationFrame(() => {
      if (!said.textContent) said.textContent = `Menu: ${buttons.map(({ textContent }) => textContent).join(', ')}`;
    });
    // The browser takes a wheel listener on the window as passive unless told otherwise, and would
    // then ignore `preventDefault` and scroll.
    for (const name of movements) addEventListener(name, takeInput, { capture: true, passive: false });
  }
  Object.assign(globalThis, { openMenu });
}
