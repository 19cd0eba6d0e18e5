import type { PendingSystemRequest } from '../../../shared/types';
import { WALLET_TEXT, WALLET_TITLE } from '../../lib/system-requests';
import { RequestIcon } from './RequestIcon';

function noticeOf(permissions: PendingSystemRequest[], first: PendingSystemRequest): { title: string; text: string } {
  if (permissions.length > 1) {
    return { title: `${permissions.length} system requests`, text: 'Review pending system requests.' };
  }
  return first.kind === 'wallet_user_action'
    ? { title: first.tool_input.title ?? WALLET_TITLE, text: first.description ?? WALLET_TEXT }
    : {
        title: 'Agent connection requested',
        text: first.description ?? 'A local session wants to connect to a Kavu agent.',
      };
}

interface SystemRequestsNoticeProps {
  permissions: PendingSystemRequest[];
  onReview: () => void;
}

/** Floats over the layout while the system waits for the user. It takes neither the focus nor the keys. */
export function SystemRequestsNotice({ permissions, onReview }: SystemRequestsNoticeProps) {
  const [first] = permissions;
  if (!first) return null;
  const { title, text } = noticeOf(permissions, first);
  return (
    // Below the tabs of the panel beside a conversation, which stay in reach.
    <div
      role="alert"
      className="fixed top-11 right-5 [body:has(#right-panel)_&]:top-21 z-40 max-w-[min(380px,calc(100vw-40px))] animate-rise"
    >
      <button
        type="button"
        aria-label={`${title}. Review requests`}
        onClick={onReview}
        className="flex w-full items-center gap-3 rounded-xl bg-raised py-2.5 pr-4 pl-3 text-left shadow-float transition-colors hover:bg-panel-card-hover"
      >
        <RequestIcon kind={first.kind} />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="truncate font-medium text-ink-900">{title}</span>
          <span className="truncate text-ink-500">{text}</span>
        </span>
        <span className="font-medium text-accent">Review</span>
      </button>
    </div>
  );
}
