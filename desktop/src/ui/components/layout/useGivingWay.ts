import { type RefObject, useEffect, useRef } from 'react';
import { useRoom, watchRoom } from '../../lib/room';
import { useAppStore } from '../../store/useAppStore';
import { usePanelStore } from '../../store/usePanelStore';

/** Sidebar and panel fold away when the window has no room for them beside the page, and come back with the room. */
export function useGivingWay(page: RefObject<HTMLElement | null>): void {
  const { forPanel, forSidebar } = useRoom();
  useEffect(() => watchRoom(page.current!), [page]);
  useReturning(forSidebar, sidebar);
  useReturning(forPanel, panel);

  // Whoever goes elsewhere wants to see the page, not the panel that lay over the last one.
  const place = useAppStore(({ activeTab, activeSessionId }) => `${activeTab} ${activeSessionId}`);
  // biome-ignore lint/correctness/useExhaustiveDependencies: going elsewhere is what folds it
  useEffect(() => {
    if (!useRoom.getState().forPanel) panel.show(false);
  }, [place]);
}

interface FoldingPart {
  isShown: () => boolean;
  show: (isShown: boolean) => void;
}

const sidebar: FoldingPart = {
  isShown: () => !useAppStore.getState().sidebarCollapsed,
  show: (isShown) => useAppStore.setState({ sidebarCollapsed: !isShown }),
};
const panel: FoldingPart = {
  isShown: () => usePanelStore.getState().isOpen,
  show: (isOpen) => usePanelStore.setState({ isOpen }),
};

function useReturning(hasRoom: boolean, part: FoldingPart): void {
  const comesBack = useRef(false);
  useEffect(() => {
    const isShown = part.isShown();
    part.show(hasRoom && (isShown || comesBack.current));
    comesBack.current = !hasRoom && isShown;
  }, [hasRoom, part]);
}
