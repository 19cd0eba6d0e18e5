/*
 * Lets the user write to a local agent, with the mode menu and the mute button in the same line.
 * The text is kept in the panel store under a key made of both session ids, so a half-written
 * message outlasts this component. Enter sends it trimmed, and the field is disabled meanwhile and
 * cleared only after success. Muting has a busy flag of its own, so it and sending do not block
 * each other.
 */
import { Bell, BellOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { isSubmitEnterKey } from '../../../lib/keys';
import { usePanelStore } from '../../../store/usePanelStore';
import { localAgentSessionKey } from '../../../store/usePanelStore/local-agents';
import type { LocalAgentSession } from '../../../store/usePanelStore/types';
import { Button } from '../../shared/Button';
import { mergeClassNames } from '../../shared/mergeClassNames';
import { Spinner } from '../../shared/Spinner';
import { Tooltip } from '../../shared/Tooltip';
import { LocalAgentModeMenu } from './LocalAgentModeMenu';
import { sendLocalAgentFollowUp, toggleLocalAgentMute } from './requests';
import { useBusy } from './useBusy';

/**
 * The hints name what a click would do, so a muted session shows the one for unmuting.
 */
const MUTE_HINT = 'Mute: keep this panel updating, but stop feeding updates and permission requests to the main agent.';
const UNMUTE_HINT = 'Unmute: feed future updates and permission requests back to the main agent.';

/** Where the user speaks to the agent directly, and sets how it works. */
export function FollowUpLine({ session, className }: { session: LocalAgentSession; className?: string }) {
  const { threadSessionId, localSessionId } = session;
  const key = localAgentSessionKey(threadSessionId, localSessionId);
  const text = usePanelStore(({ followUps }) => followUps[key] ?? '');
  const setText = (next: string) => usePanelStore.getState().setFollowUp(threadSessionId, localSessionId, next);
  const [isSending, run] = useBusy();
  const field = useRef<HTMLInputElement>(null);
  // Set by Enter and read by the effect once sending is over. It is a ref because a change of it
  // needs no render.
  const hadFocus = useRef(false);

  // A field that is disabled loses the focus.
  useEffect(() => {
    // A disabled field cannot take the focus, so the flag is kept until the effect runs with
    // isSending false again.
    if (isSending) return;
    // The body is the active element when nothing has the focus. A user who has moved to another
    // control meanwhile is left there.
    if (hadFocus.current && document.activeElement === document.body) field.current?.focus();
    hadFocus.current = false;
  }, [isSending]);

  const send = () => {
    // For " hi " the agent gets "hi"; a text of spaces alone sends nothing.
    const message = text.trim();
    if (!message) return;
    void run(async () => {
      // After a failure the text stays in the field for another try.
      if (!(await sendLocalAgentFollowUp(session, message))) return;
      // The user may have been away from this view and have begun another message.
      const held = usePanelStore.getState().followUps[key];
      // The draft is trimmed as `message` was, so a held " hi " still counts as the "hi" that was
      // sent. It is read from the store because `text` belongs to the render in which sending
      // began.
      if (held?.trim() === message) setText('');
    });
  };

  return (
    <div className={mergeClassNames('px-3 pt-1 pb-3', className)}>
      <div className="flex h-8 items-center gap-0.5 rounded-md border border-ink-900/10 bg-surface pr-0.5 pl-2.5 transition-colors focus-within:border-accent hover:border-ink-900/20 focus-within:hover:border-accent">
        <span aria-hidden="true" className="text-ink-500">
          ›
        </span>
        <input
          ref={field}
          value={text}
          disabled={isSending}
          placeholder="Send follow-up"
          aria-label="Send local agent follow-up"
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (!isSubmitEnterKey(event)) return;
            hadFocus.current = true;
            send();
          }}
          className="min-w-0 flex-1 self-stretch bg-transparent px-1.5 text-sm text-ink-800 outline-none"
        />
        {isSending && <Spinner size={13} className="mx-1 text-ink-500" />}
        {session.modes && session.modes.availableModes.length > 0 && (
          <LocalAgentModeMenu session={session} modes={session.modes} />
        )}
        <MuteButton session={session} />
      </div>
    </div>
  );
}

/**
 * The icon tells the present state and the label tells the action: a muted session shows BellOff
 * and offers "Unmute".
 */
function MuteButton({ session }: { session: LocalAgentSession }) {
  const [isBusy, run] = useBusy();
  const Icon = session.muted ? BellOff : Bell;
  return (
    <Tooltip text={session.muted ? UNMUTE_HINT : MUTE_HINT}>
      <Button
        variant="ghost-tint"
        size="icon-sm"
        disabled={isBusy}
        aria-label={session.muted ? 'Unmute local agent updates' : 'Mute local agent updates'}
        onClick={() => run(() => toggleLocalAgentMute(session))}
      >
        {isBusy ? <Spinner size={13} /> : <Icon size={14} aria-hidden="true" />}
      </Button>
    </Tooltip>
  );
}
