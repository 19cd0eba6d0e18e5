/*
 * Connects the sidebar width in the app store to the shared width handle, which gets its remaining
 * props from `SIDEBAR_WIDTH`.
 */
import { SIDEBAR_WIDTH, useAppStore } from '../../store/useAppStore';
import { WidthHandle } from '../shared/WidthHandle';

/** The right edge of the sidebar. */
export function SidebarResizer() {
  const width = useAppStore((state) => state.sidebarWidth);
  const setWidth = useAppStore((state) => state.setSidebarWidth);
  return <WidthHandle label="Sidebar width" edge="right" width={width} {...SIDEBAR_WIDTH} onWidth={setWidth} />;
}
