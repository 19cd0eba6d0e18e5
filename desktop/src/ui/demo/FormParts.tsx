/** The parts of forms and lists, each in the states that it can be in. */
import { Laptop, Moon, Smartphone, Sun } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../components/shared/Button';
import { ChoiceGroup } from '../components/shared/ChoiceGroup';
import { ConfirmButton } from '../components/shared/ConfirmButton';
import { Dialog } from '../components/shared/Dialog';
import { Field } from '../components/shared/Field';
import { Input } from '../components/shared/Input';
import { List, ListItem } from '../components/shared/List';
import { Loaded } from '../components/shared/Loaded';
import { NumberInput } from '../components/shared/NumberInput';
import { SaveRow } from '../components/shared/SaveRow';
import { SearchSelect, type SelectOption } from '../components/shared/SearchSelect';
import { SettingsSubsectionTitle } from '../components/shared/SettingsSubsectionTitle';
import { Slider } from '../components/shared/Slider';
import { SwitchRow } from '../components/shared/SwitchRow';
import { Tabs } from '../components/shared/Tabs';
import { TagInput } from '../components/shared/TagInput';
import { Textarea } from '../components/shared/Textarea';
import type { Reading } from '../lib/useReading';

/**
 * `value` is what the select hands back, `label` is what is read. They differ only in the first
 * row, which keeps `'default'` apart from the `'Swift 3'` in the second group, so that no two
 * options share a value.
 */
const models: SelectOption[] = [
  { value: 'default', label: 'Swift 3 (default)', group: 'Default' },
  ...['Swift 3', 'Deep 2', 'Deep 2 Long'].map((label) => ({ value: label, label, group: 'Kavu' })),
  ...['Open Small', 'Open Large', 'Open Code'].map((label) => ({ value: label, label, group: 'Your key' })),
];

/**
 * Only the chosen half is mounted. Going to the other tab and back builds it anew, so edits,
 * switches and saved values return to their starting state.
 */
export function FormParts() {
  const [tab, setTab] = useState<'general' | 'access'>('general');
  return (
    <Tabs
      label="Agent settings"
      tabs={[
        { id: 'general', label: 'General' },
        { id: 'access', label: 'Access', unread: 2 },
      ]}
      current={tab}
      onChange={setTab}
    >
      <div className="flex flex-col gap-6">{tab === 'general' ? <General /> : <Access />}</div>
    </Tabs>
  );
}

/**
 * Both `profile` and `kept` start as this very object, which makes the form clean at first. Edits
 * spread it into a new object and never write to it.
 */
const saved = { name: 'Ada', about: '' };

/**
 * Keeps two copies of the profile: `profile` follows the typing, `kept` is the last saved one. The
 * save row compares them by identity, not by text: typing a letter and deleting it still leaves
 * the form dirty, while Cancel puts the `kept` object itself back and makes it clean.
 */
function General() {
  const [profile, setProfile] = useState(saved);
  const [isSaving, setSaving] = useState(false);
  const [kept, setKept] = useState(saved);
  // Null stands for an empty amount. The number field and the slider share this state, so moving
  // one moves the other; the slider can't show null and stands at 0 then.
  const [budget, setBudget] = useState<number | null>(4.5);
  const [model, setModel] = useState('default');
  const [tags, setTags] = useState(['research', 'spreadsheets']);
  // Plays a save of 800 ms without sending anything. The timer keeps the `profile` of the drawing
  // in which Save was pressed: if the name is `Ada B` then and goes on to `Ada Bc` during the
  // wait, `kept` becomes `Ada B` and the form stays dirty.
  const save = () => {
    setSaving(true);
    setTimeout(() => {
      setKept(profile);
      setSaving(false);
    }, 800);
  };
  // The handle shows its error at all times, whatever is typed, since it has no state behind it.
  // The other fields are controlled, so their values pass through the state above.
  return (
    <>
      <Field label="Name" hint="Shown in chats and in the agent list.">
        <Input value={profile.name} onChange={({ target }) => setProfile({ ...profile, name: target.value })} />
      </Field>
      <Field label="Handle" error="@ada is already used by one of your agents. Choose a different handle.">
        <Input defaultValue="ada" />
      </Field>
      <Field label="Description">
        <Textarea
          rows={2}
          placeholder="What this agent does..."
          value={profile.about}
          onChange={({ target }) => setProfile({ ...profile, about: target.value })}
        />
      </Field>
      <SaveRow isDirty={profile !== kept} isSaving={isSaving} onSave={save} onCancel={() => setProfile(kept)} />
      <Field label="Model" hint="Pricing is listed in the settings.">
        <SearchSelect
          options={models}
          value={model}
          onChange={setModel}
          searchPlaceholder="Search models..."
          emptyText="No models found"
        />
      </Field>
      <Field
        label="Daily budget"
        action={
          <Button variant="text" size="none">
            Unlimited
          </Button>
        }
      >
        <NumberInput value={budget} onChange={setBudget} min={0} max={20} step={0.5} prefix="$" suffix="a day" />
      </Field>
      <Slider aria-label="Daily budget, roughly" value={budget ?? 0} onChange={setBudget} min={0} max={20} step={0.5} />
      <Field label="Skills" hint="Press Enter or a comma after each.">
        <TagInput value={tags} onChange={setTags} placeholder="research, writing" />
      </Field>
    </>
  );
}

/**
 * The common part of the readings in `Access`. Each use spreads it and overrides what its state
 * needs: a value with an error, loading, or an error alone.
 */
const reading = { isLoading: false, reload: () => {} };
/**
 * Value and error together: the state after a failed refresh, when an older list is still at hand.
 */
const devices: Reading<string[]> = { ...reading, value: ['Studio', 'Pocket'], error: 'The service did not answer.' };

function Access() {
  // Drives two switches in opposite directions: the crash reports are shown as `!isOn`, so turning
  // one on turns the other off, and both the checked and the unchecked look are in view at once.
  const [isOn, setOn] = useState(true);
  const [mode, setMode] = useState<'ask' | 'edit'>('ask');
  const [theme, setTheme] = useState<'system' | 'light' | 'dark'>('system');
  const [isDialogOpen, setDialogOpen] = useState(false);
  const [isBusy, setBusy] = useState(false);
  // Plays a request of 1.5 seconds. `isBusy` goes to the dialog as well as to its button, which is
  // disabled and reads `Adding…` meanwhile. When the time is up, both states change in one go, so
  // the dialog closes without first showing `Add` again.
  const publish = () => {
    setBusy(true);
    setTimeout(() => {
      setBusy(false);
      setDialogOpen(false);
    }, 1500);
  };
  // The three `Loaded` blocks take one reading each. Only the first has a value, so only its child
  // function has something to draw: it takes the two device names by position, and `devices` must
  // keep the computer first. The other two return null, as they are there for the loading and the
  // failed state.
  return (
    <>
      <SwitchRow
        label="Background access"
        description="Your agents reach this computer while Kavu is closed."
        checked={isOn}
        onChange={setOn}
      />
      <SwitchRow label="Share crash reports" checked={!isOn} onChange={(isShared) => setOn(!isShared)} />
      <SwitchRow label="Held by your team" checked disabled onChange={() => {}} />
      <ChoiceGroup
        label="Before it acts"
        choices={[
          { value: 'ask', label: 'Ask each time', description: 'You read and allow every change.' },
          { value: 'edit', label: 'Edit files freely', description: 'Only commands wait for you.' },
        ]}
        value={mode}
        onChange={setMode}
      />
      <ChoiceGroup
        inline
        label="Appearance"
        choices={[
          { value: 'system', label: 'System' },
          { value: 'light', label: 'Light', Icon: Sun },
          { value: 'dark', label: 'Dark', Icon: Moon },
        ]}
        value={theme}
        onChange={setTheme}
      />
      <section>
        <SettingsSubsectionTitle
          action={
            <Button size="sm" variant="secondary" onClick={() => setDialogOpen(true)}>
              Add device
            </Button>
          }
        >
          Devices
        </SettingsSubsectionTitle>
        <Loaded reading={devices} loading="Loading devices…" failed="The list may be out of date">
          {([studio, pocket]) => (
            <List label="Devices">
              <ListItem icon={<Laptop size={16} />} title={studio} detail="This computer" end="Online" />
              <ListItem
                icon={<Smartphone size={16} />}
                title={pocket}
                detail="Seen 2 hours ago"
                onOpen={() => {}}
                end={
                  <ConfirmButton size="sm" onConfirm={() => {}}>
                    Remove
                  </ConfirmButton>
                }
              />
            </List>
          )}
        </Loaded>
      </section>
      <Loaded reading={{ ...reading, isLoading: true }} loading="Loading keys…" failed="">
        {() => null}
      </Loaded>
      <Loaded
        reading={{ ...reading, error: 'Check your connection.' }}
        loading=""
        failed="Payments could not be loaded"
      >
        {() => null}
      </Loaded>
      <Dialog
        open={isDialogOpen}
        onClose={() => setDialogOpen(false)}
        isBusy={isBusy}
        title="Add a device"
        description="It stays open until the device has answered."
        footer={
          <Button disabled={isBusy} onClick={publish}>
            {isBusy ? 'Adding…' : 'Add'}
          </Button>
        }
      >
        <Field label="Code">
          <Input placeholder="123 456" inputMode="numeric" />
        </Field>
      </Dialog>
    </>
  );
}
