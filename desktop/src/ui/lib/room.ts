import { create } from 'zustand';

/** The least that a page has beside the panel, and the panel beside it, in pixels. */
const PAGE_WITH_PANEL = 560;
/** Below this the sidebar leaves no page to speak of. */
const WINDOW_WITH_SIDEBAR = 560;

interface Room {
  /** Whether the panel has its place beside the page. Otherwise it lies over the page, and only the user opens it. */
  forPanel: boolean;
  /** The same of the sidebar. */
  forSidebar: boolean;
}

/** What fits side by side into the window, which is small on a large screen too when the page is enlarged. */
export const useRoom = create<Room>(() => ({ forPanel: true, forSidebar: true }));

/** Follows the size of the window and of the page's place in it. */
export function watchRoom(page: HTMLElement): () => void {
  const observer = new ResizeObserver(() =>
    useRoom.setState({ forPanel: page.clientWidth >= PAGE_WITH_PANEL, forSidebar: innerWidth >= WINDOW_WITH_SIDEBAR }),
  );
  observer.observe(page);
  return () => observer.disconnect();
}

/**
 * Whether an agent may open the panel. Not over the page while somebody writes there.
 */
export function mayPanelOpen(): boolean {
  const field = globalThis.document?.activeElement;
  return useRoom.getState().forPanel || !(field instanceof HTMLTextAreaElement);
}

/** As the style sheet's `low`: what is asked and its answers don't fit into the window together. */
export const isLowWindow = (): boolean => matchMedia('(height < 21rem)').matches;
