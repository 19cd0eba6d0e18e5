/** What the two scripts in the page's isolated world (page-watch, page-menu) tell the window. */
import type { PageContextMenuParams } from './types';

export interface DrawnMenu {
  id: number;
  /** Null is a separator. */
  items: ({ label: string; enabled: boolean } | null)[];
  place?: { x: number; y: number };
}

export type AgentMessage =
  | { kind: 'focus' }
  | { kind: 'visibility' }
  | { kind: 'bounds'; bounds: { x: number; y: number; width: number; height: number } }
  | { kind: 'appearance'; dark: boolean }
  | { kind: 'open'; url: string }
  | { kind: 'context-menu'; params: PageContextMenuParams }
  | { kind: 'menu-closed'; id: number; choice: number | null };

export type SendToWindow = (message: AgentMessage) => void;
