/*
 * Draws the profile settings: the picture, two text fields that save themselves, the button for
 * the QR code and the e-mail address. Saved values come in with `profile` and changes go out
 * through the actions of the profile store. What is typed lives in two places: in the field's
 * state while it is on screen, and in a kept draft that a later mount reads back. Leaving a field
 * starts its save, and Enter merely makes the field lose focus. A save that succeeds clears both,
 * while one that is refused keeps the text together with the reason.
 */
import { QrCode } from 'lucide-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { isSubmitEnterKey } from '../../lib/keys';
import { lowerCaseInPlace } from '../../lib/lower-case-in-place';
import { isUsernameChangeLocked, usernameChangeCooldownText } from '../../lib/username-cooldown';
import { useSaveStatus } from '../../lib/useSaveStatus';
import { keepDraft, keptDraft } from '../../services/drafts';
import { useAuthStore } from '../../store/useAuthStore';
import { profileChangeError, USERNAME_PATTERN, type UserProfile, useProfileStore } from '../../store/useProfileStore';
import { AvatarChoice } from '../shared/AvatarChoice';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';
import { Input } from '../shared/Input';
import { List, ListItem } from '../shared/List';
import { SaveWord } from '../shared/SaveWord';
import { SettingsSubsectionTitle } from '../shared/SettingsSubsectionTitle';
import { ProfileShareDialog } from './ProfileShareDialog';

/** Each field saves itself when it is left; what is refused stays in it, also when somebody comes back later. */
export function ProfileForm({ profile }: { profile: UserProfile }) {
  const email = useAuthStore((state) => state.user?.email);
  const updateProfile = useProfileStore((state) => state.updateProfile);
  const uploadAvatar = useProfileStore((state) => state.uploadAvatar);
  const shuffleAvatar = useProfileStore((state) => state.shuffleAvatar);
  const [isSharing, setSharing] = useState(false);
  const { stateOf, save } = useSaveStatus<'display_name' | 'username'>();
  // `changedAt` decides whether the username can be changed now, and also gives the text that
  // tells about the waiting time.
  const { username, username_last_changed_at: changedAt } = profile;

  // A cleared or blank field is sent as null, not as an empty text: "  Ann " becomes "Ann", and "
  // " becomes null. The fields turn null back into '' for display, so both directions agree.
  const saveName = (text: string) => save('display_name', () => updateProfile({ display_name: text.trim() || null }));
  const isLocked = isUsernameChangeLocked(changedAt);
  const saveUsername = (text: string) => save('username', () => updateProfile({ username: text.trim() || null }));

  // The share dialog needs a username, so it is drawn only while there is one, even if `isSharing`
  // is still true. The button that opens it is disabled on the same condition and then says what
  // to do first.
  return (
    <>
      <AvatarChoice
        url={profile.avatar_url}
        name={profile.display_name || email?.slice(0, 1) || ''}
        label="Change your picture"
        onPhoto={uploadAvatar}
        onShuffle={shuffleAvatar}
        className="items-start"
      />
      <section>
        <SettingsSubsectionTitle>Profile</SettingsSubsectionTitle>
        <div className="flex flex-col gap-5">
          <SelfSavingField
            name="display_name"
            label="Display name"
            saved={profile.display_name ?? ''}
            onSave={saveName}
            action={<SaveWord state={stateOf('display_name')} />}
            placeholder="Enter your name"
            autoComplete="name"
          />
          <SelfSavingField
            name="username"
            label="Username"
            saved={username ?? ''}
            onSave={saveUsername}
            faultOf={usernameFault}
            error={isLocked ? usernameChangeCooldownText(changedAt) : ''}
            editHint={usernameChangeCooldownText(changedAt)}
            action={<SaveWord state={stateOf('username')} />}
            prefix="@"
            placeholder="username"
            autoComplete="off"
            autoCapitalize="none"
            spellCheck={false}
          />
          <List label="Profile">
            <ListItem
              title="My QR code"
              end={
                <Button
                  variant="secondary"
                  size="sm"
                  disabled={!username}
                  aria-label={username ? 'Show my QR code' : undefined}
                  onClick={() => setSharing(true)}
                >
                  {username ? <QrCode size={16} aria-hidden="true" /> : 'Set a username first'}
                </Button>
              }
            />
            <ListItem title="Email" end={<span className="break-all">{email || '—'}</span>} />
          </List>
        </div>
      </section>
      {isSharing && username && (
        <ProfileShareDialog
          displayName={profile.display_name || username}
          username={username}
          avatarUrl={profile.avatar_url}
          onClose={() => setSharing(false)}
        />
      )}
    </>
  );
}

/**
 * An empty text passes, since it stands for removing the username and is sent as null. The pattern
 * is tested against text that the field has already trimmed.
 */
const usernameFault = (wanted: string): string =>
  !wanted || USERNAME_PATTERN.test(wanted) ? '' : '3-64 chars, lowercase, numbers, hyphens, underscores.';

/**
 * Whatever is not named here goes on to the input untouched. `prefix` is taken out and declared
 * anew because here it is a text drawn by the field itself.
 */
interface SelfSavingFieldProps extends Omit<ComponentProps<typeof Input>, 'prefix'> {
  name: string;
  label: string;
  /**
   * Has to be without outer spaces, and '' where the profile has nothing: the trimmed text is
   * compared with it to tell whether there is anything to save.
   */
  saved: string;
  /** Answers whether it was saved. */
  onSave: (text: string) => Promise<boolean>;
  /** What is wrong with a text that can't be saved as it is; empty when nothing is. */
  faultOf?: (text: string) => string;
  /** Why no other text than the saved one can be saved now, and what there is to know about it. */
  error?: string;
  /**
   * Shown while the text differs from the saved one and no error takes its place.
   */
  editHint?: string;
  action?: ReactNode;
  /**
   * Drawn over the input and never part of its value. Giving one also turns on lower-casing of
   * what is typed and the left padding that makes room for it.
   */
  prefix?: string;
}

/** What somebody has typed and gone away from, and why it isn't saved. */
interface LeftText {
  text: string;
  problem: string;
}

/**
 * The reason of last resort, when neither the field's own check nor the store names another.
 */
const NOT_SAVED = 'Not saved yet. Press Enter to save it.';

function SelfSavingField(props: SelfSavingFieldProps) {
  const { name, label, saved, onSave, faultOf, error, editHint, action, prefix, ...rest } = props;
  // Drafts are kept by name, so two fields with the same `name` would overwrite each other's text.
  const draftName = `profile:${name}`;
  // Null means that nothing is being edited and the saved value shows through. An empty text is a
  // real draft, a field that was cleared, which is why `??` and not `||` picks the text below.
  const [draft, setDraft] = useState(() => keptDraft<LeftText>(draftName)?.text ?? null);
  const [problem, setProblem] = useState(() => keptDraft<LeftText>(draftName)?.problem ?? '');
  const text = draft ?? saved;
  // Outer spaces don't count as a change: with "Ann" saved, "Ann " is unedited, and leaving the
  // field puts "Ann" back.
  const isEdited = text.trim() !== saved;
  const edit = (next: string) => {
    setDraft(next);
    setProblem('');
    // Kept at each keystroke and not just on blur, so the text is there again even if the field
    // goes away before it loses focus. Typing the saved value again removes the draft.
    keepDraft(draftName, next.trim() === saved ? undefined : { text: next, problem: NOT_SAVED });
  };
  const save = async () => {
    if (!isEdited) return setDraft(null);
    // It would stand in place of the saved one for weeks.
    if (error) return keepDraft(draftName, undefined);
    // A text with a fault never reaches `onSave`; the fault is shown and becomes the reason in the
    // kept draft.
    const fault = faultOf?.(text.trim()) ?? '';
    setProblem(fault);
    const isSaved = !fault && (await onSave(text));
    // What is typed meanwhile stays.
    if (isSaved) setDraft((now) => (now === draft ? null : now));
    // The save may end after more was typed. If "ann" was sent and the kept draft is now "anna",
    // that draft belongs to the newer text and must be neither removed nor given this save's
    // reason.
    if (keptDraft<LeftText>(draftName)?.text !== text) return;
    // Read from the store at this moment, because the values of the render that started the save
    // are older than its outcome.
    const reason = fault || profileChangeError(useProfileStore.getState()) || NOT_SAVED;
    keepDraft(draftName, isSaved ? undefined : { text, problem: reason });
  };
  // A reason that blocks each change goes before a problem with this one text.
  const shownError = error || problem;
  return (
    <Field label={label} error={isEdited && shownError} hint={isEdited && !shownError && editHint} action={action}>
      <div className="relative flex items-center">
        {prefix && (
          <span aria-hidden="true" className="pointer-events-none absolute left-3 text-sm text-ink-500">
            {prefix}
          </span>
        )}
        <Input
          {...rest}
          value={text}
          onChange={({ target }) => edit(prefix ? lowerCaseInPlace(target) : target.value)}
          onBlur={() => void save()}
          onKeyDown={(event) => {
            // Calling `save` here as well would send the text twice, as the blur already does it.
            if (isSubmitEnterKey(event)) event.currentTarget.blur();
          }}
          className={prefix && 'pl-7'}
        />
      </div>
    </Field>
  );
}
