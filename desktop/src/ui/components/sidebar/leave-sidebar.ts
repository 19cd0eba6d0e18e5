import { useRoom } from '../../lib/room';
import { useAppStore } from '../../store/useAppStore';

/** For whatever opens a page from the sidebar: where that lies over the page it makes room. */
export function leaveSidebar(): void {
  if (!useRoom.getState().forSidebar) useAppStore.setState({ sidebarCollapsed: true });
}
