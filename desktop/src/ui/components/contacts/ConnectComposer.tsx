/*
 * Lets the user ask somebody to connect. The first form checks a username: an existing connection
 * or pending request ends in a message, otherwise a second form opens with a greeting ready to
 * edit. Sending it clears both and tells the parent whether the request is waiting or was accepted
 * at once. Both forms run their work through `attempt`, which holds the shared busy flag and
 * error. The greeting is also kept as a draft, so it is still there when the component is mounted
 * again.
 */
import { UserSearch } from 'lucide-react';
import { type SyntheticEvent, useRef, useState } from 'react';
import { normalizeAddress } from '../../../shared/agent-address';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { keepDraft, keptDraft } from '../../services/drafts';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useProfileStore } from '../../store/useProfileStore';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Textarea } from '../shared/Textarea';
import { isSameUser } from './person';

interface ConnectComposerProps {
  /**
   * Called for any outcome other than an automatic acceptance, so one successful request triggers
   * one of the two callbacks.
   */
  onRequestSent?: (username: string) => void;
  onAutoAccepted?: (username: string) => void;
  className?: string;
  /** "rail" for narrow places. */
  variant?: 'panel' | 'rail';
}

/**
 * Exists only for a name that has passed the check; as long as there is none, the second form
 * stays hidden.
 */
interface Greeting {
  username: string;
  text: string;
}

/** What was written to somebody outlasts a look at another page. */
const DRAFT = 'connect:greeting';

/**
 * Lists the states that rule out a new request. A status without an entry here lets the greeting
 * open, so a new blocking status needs its own line.
 */
const ties: Record<string, (name: string) => string> = {
  connected: (name) => `You're already connected to @${name}.`,
  pending_sent: (name) => `A request to @${name} is already pending.`,
  pending_received: (name) => `@${name} has already sent you a request.`,
};

/** Asks somebody to connect, in two steps: who it is, and what to say to them. */
export function ConnectComposer(props: ConnectComposerProps) {
  const { variant = 'panel' } = props;
  const [search, setSearch] = useState('');
  // A kept draft opens the second form straight away, without checking the name again.
  const [greeting, setGreeting] = useState<Greeting | null>(() => keptDraft<Greeting>(DRAFT) ?? null);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const greetingField = useRef<HTMLTextAreaElement>(null);

  // State and draft have to change together, so all changes to the greeting go through here. Null
  // closes the form and is passed to the draft as undefined.
  const write = (next: Greeting | null) => {
    setGreeting(next);
    keepDraft(DRAFT, next ?? undefined);
  };

  /** One thing at a time; its failure is told below everything. */
  const attempt = async (work: () => Promise<void>, describe: (failure: unknown) => string) => {
    setBusy(true);
    setError('');
    try {
      await work();
    } catch (failure) {
      reportHandled(failure);
      setError(describe(failure));
    }
    setBusy(false);
  };

  const check = (event: SyntheticEvent) => {
    event.preventDefault();
    const name = normalizeAddress(search);
    // Tested here as well as on the button, so a submission that arrives while other work is
    // running does nothing.
    if (!name || isBusy) return;
    void attempt(
      async () => {
        const tie = ties[await tieTo(name)];
        // Thrown so that it takes the same way to the screen as a failed lookup and the greeting
        // below isn't written.
        if (tie) throw new Error(tie(name));
        // Replaces a greeting that was still open for somebody else, along with its draft.
        write({ username: name, text: `Hello @${name}, this is ${ownName()}, let's connect on Kavu.` });
        setSearch('');
        // The text field doesn't exist until the new greeting has been rendered, so focusing waits
        // for the next frame. The caret goes to the end, ready for adding to the text.
        requestAnimationFrame(() => {
          const field = greetingField.current;
          field?.focus();
          field?.setSelectionRange(field.value.length, field.value.length);
        });
      },
      (failure) => {
        const text = errorText(failure, 'Unable to validate username');
        return /user not found/i.test(text) ? `Cannot find any user with @${name}.` : text;
      },
    );
  };

  const send = (event: SyntheticEvent) => {
    event.preventDefault();
    if (!greeting || isBusy) return;
    // Taken from the greeting and not from the search field, which may hold another name by now.
    const { username, text } = greeting;
    void attempt(
      async () => {
        // The note is optional: an emptied text is sent as an empty string.
        const { outcome } = await useConnectionsStore.getState().sendRequest(username, text.trim());
        // Reached only if the request went through. After a failure the greeting stays open with
        // its text and can be sent again.
        write(null);
        setSearch('');
        if (outcome === 'auto_accepted') props.onAutoAccepted?.(username);
        else props.onRequestSent?.(username);
      },
      (failure) => errorText(failure, 'Failed to send request'),
    );
  };

  return (
    <div className={mergeClassNames('w-full space-y-3 text-left', props.className)}>
      <form onSubmit={check} className="flex items-end gap-2">
        <Field label="Username" className="min-w-0 flex-1">
          <Input
            value={search}
            onChange={({ target }) => {
              setSearch(target.value);
              setError('');
            }}
            placeholder="Search by username, e.g., @robin"
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
          />
        </Field>
        <Button type="submit" title="Open request composer" disabled={isBusy || !search.trim()}>
          <UserSearch size={14} aria-hidden="true" />
          Add
        </Button>
      </form>
      {greeting && (
        <form onSubmit={send} className="space-y-3 rounded-lg border border-line bg-surface p-3">
          <Field label={`Your greeting to @${greeting.username}`}>
            <Textarea
              ref={greetingField}
              rows={variant === 'rail' ? 3 : 4}
              value={greeting.text}
              placeholder="Add an optional note"
              onChange={({ target }) => write({ ...greeting, text: target.value })}
            />
          </Field>
          <div className="flex justify-end gap-2">
            <Button variant="secondary" onClick={() => write(null)}>
              Cancel
            </Button>
            <Button type="submit" disabled={isBusy}>
              Send request
            </Button>
          </div>
        </form>
      )}
      {error && (
        <p role="alert" className="wrap-anywhere text-error">
          {error}
        </p>
      )}
    </div>
  );
}

/**
 * The lists already loaded are consulted first, which spares a request for known connections and
 * requests sent. Only then is the status asked for, and that is also how a request received from
 * the other side is noticed. If asking fails, the error reaches `check` and is shown there.
 */
async function tieTo(name: string): Promise<string> {
  const { connections, pendingSent, getStatus } = useConnectionsStore.getState();
  if (connections.some(({ username }) => isSameUser(username, name))) return 'connected';
  if (pendingSent.some(({ username }) => isSameUser(username, name))) return 'pending_sent';
  return (await getStatus(name)).status;
}

/**
 * Reads the profile at the moment the greeting is written; a later change of name doesn't alter a
 * text that is already open.
 */
function ownName(): string {
  const { profile } = useProfileStore.getState();
  return profile?.display_name || profile?.username || 'there';
}
