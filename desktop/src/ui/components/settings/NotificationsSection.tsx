/*
 * Lists the e-mail preferences in groups, each with a main switch and, for some, further options
 * that can be unfolded. The values come from the profile store, while a separate save status
 * remembers for each key how its last save went. A click writes through the store and reports the
 * result to that status, which places the progress word and any error beside the switch concerned.
 * Only one save may run at a time, across all groups.
 */
import { Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { useSaveStatus } from '../../lib/useSaveStatus';
import {
  type EmailPreferenceKey,
  emailPreferenceValue,
  profileChangeError,
  useProfileStore,
} from '../../store/useProfileStore';
import { Button } from '../shared/Button';
import { MessageBox } from '../shared/MessageBox';
import { SaveWord } from '../shared/SaveWord';
import { SwitchRow } from '../shared/SwitchRow';
import { EMAIL_NOTIFICATION_GROUPS, type EmailChoice, type EmailNotificationGroup } from './email-notifications';
import { SettingsPageHeader } from './SettingsPageHeader';
import { WithProfile } from './WithProfile';

/** Which e-mails the user receives. Each switch is saved at once, one at a time. */
export function NotificationsSection() {
  const error = useProfileStore(profileChangeError);
  // Once a switch shows its own failure, the message at the top of the page is left out, so the
  // same error does not appear twice.
  const { stateOf, hasFailed, save } = useSaveStatus<EmailPreferenceKey>();

  // Draws main switches and options alike. A main switch is called without the second argument and
  // so is never paused; otherwise a group that is off could not be turned on again.
  const choiceRow = ({ key, label, description }: EmailChoice, isPaused = false) => (
    <EmailSwitch
      key={key}
      label={label}
      description={description}
      preference={key}
      isPaused={isPaused}
      state={stateOf(key)}
      onChange={(isOn) => {
        // Read from the store at the moment of the click, as the value from the last render may be
        // out of date.
        const { saving, updatePreference } = useProfileStore.getState();
        // Turns success and failure into true and false, so the save status gets an answer instead
        // of a rejected promise.
        const write = () =>
          updatePreference(key, isOn).then(
            () => true,
            () => false,
          );
        // Drops a click during a running save. This matters for the switch being saved, which is
        // not disabled in that time.
        if (!saving) void save(key, write);
      }}
    />
  );

  return (
    <>
      <SettingsPageHeader
        title="Notifications"
        description="Choose which email updates you'd like to receive. This won't affect in-app or agent notifications."
      />
      {error && !hasFailed && <MessageBox tone="error">{error}</MessageBox>}
      <WithProfile loading="Loading notifications...">
        {({ preferences }) => (
          <div className="divide-y divide-line border-y border-line">
            {EMAIL_NOTIFICATION_GROUPS.map((group) => (
              <div key={group.key} className="py-4">
                {choiceRow(group)}
                {group.options && (
                  <Options group={group} isPaused={!emailPreferenceValue(preferences, group.key)} row={choiceRow} />
                )}
              </div>
            ))}
          </div>
        )}
      </WithProfile>
    </>
  );
}

interface EmailSwitchProps {
  label: string;
  description: string;
  preference: EmailPreferenceKey;
  /** Its group is off. */
  isPaused: boolean;
  state: ReturnType<ReturnType<typeof useSaveStatus>['stateOf']>;
  onChange: (isOn: boolean) => void;
}

function EmailSwitch({ label, description, preference, isPaused, state, onChange }: EmailSwitchProps) {
  const isOn = useProfileStore(({ profile }) => emailPreferenceValue(profile?.preferences, preference));
  const saving = useProfileStore((store) => store.saving);
  // The store has one error for all preferences, so a row shows it only when its own state says
  // that it failed.
  const error = useProfileStore((store) => store.error);
  return (
    <>
      <SwitchRow
        label={label}
        description={description}
        checked={isOn}
        // The one that is being saved keeps the focus.
        disabled={isPaused || (saving && state !== 'saving')}
        status={<SaveWord state={state} />}
        onChange={onChange}
      />
      {state === 'error' && (
        <MessageBox tone="error" className="mt-2">
          {error || 'Could not save. Please try again.'}
        </MessageBox>
      )}
    </>
  );
}

interface OptionsProps {
  group: EmailNotificationGroup;
  isPaused: boolean;
  /**
   * Passed in as a function, so the options share the save status of the section.
   */
  row: (choice: EmailChoice, isPaused: boolean) => React.ReactNode;
}

/**
 * Unfolds the options of one group and starts folded. While the group is off, the options can
 * still be opened and read, but their switches are disabled.
 */
function Options({ group: { label, options = [] }, isPaused, row }: OptionsProps) {
  const [isOpen, setOpen] = useState(false);
  const word = isOpen ? 'Hide options' : 'Customize';
  const Icon = isOpen ? Minus : Plus;
  return (
    <>
      <Button
        variant="text"
        size="none"
        aria-label={`${word} ${label}`}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="mt-1 h-6 text-sm"
      >
        {word}
        <Icon size={12} aria-hidden="true" />
      </Button>
      {isOpen && (
        <div className="mt-2 flex animate-appear flex-col gap-4 border-l border-line pl-4">
          {isPaused && <p className="text-sm text-ink-500">Paused. Your choices are saved.</p>}
          {options.map((option) => row(option, isPaused))}
        </div>
      )}
    </>
  );
}
