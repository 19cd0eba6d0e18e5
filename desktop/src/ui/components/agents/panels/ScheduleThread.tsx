/*
 * Gives threads an icon and a readable name, both for the options of a thread picker and for the
 * line on a schedule's card. The list takes its names from `describeScheduleThreadScope`, so a
 * thread is called the same in both places.
 */
import { Folder, Home, type LucideIcon, MessageCircle } from 'lucide-react';
import { shortPathLabel } from '../../../lib/format';
import type { SessionState } from '../../../store/useAppStore';

interface ScheduleThreadScope {
  Icon: LucideIcon;
  label: string;
}

type Sessions = Readonly<Record<string, Pick<SessionState, 'title' | 'cwd' | 'agentSlug'>>>;

const HOME: ScheduleThreadScope = { Icon: Home, label: 'Home (default)' };

/** What people call the thread that a schedule runs in. */
export function describeScheduleThreadScope(
  threadId: string | undefined,
  sessions: Sessions,
  homeThreadId: string,
): ScheduleThreadScope | null {
  // A missing id means the home thread. Where there is no home thread either, null tells the
  // caller that there is nothing to name.
  if (!threadId || threadId === homeThreadId) return homeThreadId ? HOME : null;
  const { cwd, title } = sessions[threadId] ?? {};
  // A thread with a folder can fall back to the shortened path. One with neither folder nor title
  // gets null, which also keeps it out of the picker.
  if (cwd) return { Icon: Folder, label: title || shortPathLabel(cwd)! };
  return title ? { Icon: MessageCircle, label: title } : null;
}

/** The agent's home thread first, which is made where there is none yet. */
export const listScheduleThreads = (sessions: Sessions, agentSlug: string, homeThreadId: string) => [
  { value: homeThreadId, label: homeThreadId ? HOME.label : 'Home (auto-create)', picture: <ScopeIcon {...HOME} /> },
  ...Object.entries(sessions).flatMap(([id, session]) => {
    // The home thread is skipped because it already stands first in the list.
    const scope =
      session.agentSlug === agentSlug && id !== homeThreadId && describeScheduleThreadScope(id, sessions, homeThreadId);
    return scope ? [{ value: id, label: scope.label, picture: <ScopeIcon {...scope} /> }] : [];
  }),
];

export const ScopeIcon = ({ Icon }: ScheduleThreadScope) => (
  <Icon size={13} className="shrink-0 text-ink-500" aria-hidden="true" />
);
