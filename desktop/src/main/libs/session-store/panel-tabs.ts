import { reportHandled } from '../../../shared/report-handled';
import type { PanelTab, PanelTabsByClient } from '../../../shared/types';

/** Tabs for whichever client shows the session. */
export const ANY_CLIENT = '__default__';

/** The stored tabs; a text that does not parse counts as none. */
export function parsePanelTabs(stored: string | null | undefined): PanelTabsByClient | undefined {
  if (!stored) return undefined;
  try {
    const tabs = JSON.parse(stored) as PanelTab[] | PanelTabsByClient | null;
    // The earlier form knew no clients.
    return Array.isArray(tabs) ? { [ANY_CLIENT]: tabs } : (tabs ?? undefined);
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}
