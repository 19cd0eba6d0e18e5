import type { RefObject } from 'react';
import type { PermissionResult, SessionMessage } from '../../../../shared/types';
import type { PermissionRequest } from '../../../store/useAppStore/types';

export interface MessageListProps {
  messages: readonly SessionMessage[];
  isRunning: boolean;
  /** Key of the prompt whose turn gets a runway at the bottom of the view. */
  bottomRunwayKey?: string | null;
  permissionRequests: readonly PermissionRequest[];
  onPermissionResult?: (toolUseId: string, result: PermissionResult) => void;
  /** The scroll area that holds the list. */
  scrollContainerRef: RefObject<HTMLElement | null>;
  onContentHeightChange?: (height: number) => void;
  /** Asks for the newest message to be kept in view. */
  requestBottomPin?: () => void;
}

/** The transcript of one session. */
export function MessageList(_props: MessageListProps) {
  return null;
}
