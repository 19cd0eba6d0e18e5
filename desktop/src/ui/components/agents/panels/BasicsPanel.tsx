/*
 * Draws an agent's basic settings as sections that all read from and write to one shared
 * `AgentForm`. Edits go into the form through `change`, and `SavedPart` puts the controls for
 * saving and undoing beneath the fields it wraps. The handle stands apart with its own Rename and
 * Cancel buttons, as `renameAgent` needs both the saved handle and the typed one. An undefined
 * `slug` marks an agent that isn't saved yet: budget and model are then left out, and no save or
 * rename controls appear.
 */
import { useEffect } from 'react';
import { useChange } from '../../../lib/useChange';
import { isUsernameChangeLocked, usernameChangeCooldownText } from '../../../lib/username-cooldown';
import { type AgentForm, renameAgent } from '../../../store/useAgentEdits';
import { takeAgentsError } from '../../../store/useAgentsStore';
import { useSettingsStore } from '../../../store/useSettingsStore';
import { Button } from '../../shared/Button';
import { Field } from '../../shared/Field';
import { Input } from '../../shared/Input';
import { MessageBox } from '../../shared/MessageBox';
import { NumberInput } from '../../shared/NumberInput';
import { RetryBox } from '../../shared/RetryBox';
import { SearchSelect } from '../../shared/SearchSelect';
import { Slider } from '../../shared/Slider';
import { Textarea } from '../../shared/Textarea';
import { listModels, MIXED_MODELS, modelsForAllRoles, parseModelSelectionKey, uniformRoleModel } from './model-options';
import { PanelSection } from './PanelSection';
import { SavedPart } from './SavedPart';
import { WorkspaceFields } from './WorkspaceFields';

interface BasicsPanelProps {
  form: AgentForm;
  /** The saved handle; a new agent has none. */
  slug?: string;
  /**
   * Both the lock on renaming and the text that explains it are derived from this one value.
   */
  slugLastChangedAt?: string;
  /** Another of the user's agents has the handle that is typed. */
  slugTaken: boolean;
  defaultWorkspacePath?: string;
}

/** Who the agent is, what it may spend, which model answers and where it works. */
export function BasicsPanel({ form, slug, slugLastChangedAt, slugTaken, defaultWorkspacePath }: BasicsPanelProps) {
  const { fields, change } = form;
  return (
    <div className="flex flex-col gap-10">
      <PanelSection title="Identity" text="Basic metadata for how this agent is named, referenced, and described.">
        <SavedPart form={form} names={['name']} slug={slug}>
          <Field label="Name" hint="Display name shown in chats and the agent list. You can change it anytime.">
            <Input
              autoFocus={slug === undefined}
              value={fields.name}
              placeholder="My Agent"
              onChange={({ target }) => change({ name: target.value })}
            />
          </Field>
        </SavedPart>
        <HandleField form={form} slug={slug} lastChangedAt={slugLastChangedAt} isTaken={slugTaken} />
        <SavedPart form={form} names={['description']} slug={slug}>
          <Field
            label="Description"
            hint="Shown in the agent directory and used by other agents to decide whether to delegate tasks here."
          >
            <Textarea
              rows={2}
              value={fields.description}
              placeholder="What this agent does..."
              onChange={({ target }) => change({ description: target.value })}
            />
          </Field>
        </SavedPart>
      </PanelSection>
      {slug !== undefined && (
        <>
          <BudgetFields form={form} slug={slug} />
          <ModelField form={form} slug={slug} />
        </>
      )}
      <PanelSection
        title="Workspace"
        text="Default project context for this agent's home, DM, and agent-centered threads."
      >
        <SavedPart form={form} names={['workspace']} slug={slug}>
          <WorkspaceFields form={form} defaultWorkspacePath={defaultWorkspacePath} />
        </SavedPart>
      </PanelSection>
    </div>
  );
}

interface HandleFieldProps {
  form: AgentForm;
  slug?: string;
  lastChangedAt?: string;
  isTaken: boolean;
}

/** A handle is part of the agent's address: it changes by a press of its own. */
function HandleField({ form, slug, lastChangedAt, isTaken }: HandleFieldProps) {
  // What the input puts here is lower-cased first and then stripped of everything but a-z, 0-9 and
  // hyphens, so typing `My Agent_1` gives `myagent1`. In the other order capitals would be dropped
  // instead of converted.
  const typed = form.fields.slug;
  // A new agent has no saved handle to differ from, so this stays false and the Rename button
  // isn't drawn. The `slug!` in `rename` relies on that.
  const isChanged = slug !== undefined && form.isChanged('slug');
  const isLocked = isUsernameChangeLocked(lastChangedAt);
  // Serves twice: as the error while a changed handle is locked, and as the hint while a changed
  // handle may still be renamed.
  const cooldown = usernameChangeCooldownText(lastChangedAt);
  const { isBusy, error, run, forget } = useChange({ done: 'Renamed.' });
  // `renameAgent` tells of failure by a falsy result, whereas `run` gets its failures as
  // exceptions, so one is turned into the other here. The message comes from the agents store,
  // with a fixed sentence for when the store has none.
  const rename = () =>
    run(async () => {
      if (!(await renameAgent(slug!, typed))) throw new Error(takeAgentsError() ?? 'The agent was not renamed.');
    });
  // False unless the handle is taken, so that the `||` chain of the field's error falls through to
  // the next candidate. The order is: handle taken, then cooldown, then the failure of the last
  // rename. A clash is also reported for a new agent, while the cooldown needs a changed handle.
  const taken = isTaken && `@${typed} is already used by one of your agents. Choose a different handle.`;
  return (
    <div className="flex flex-col gap-2">
      <Field
        label="Slug"
        error={taken || (isChanged && isLocked && cooldown) || error}
        hint={
          isChanged && !isLocked
            ? cooldown
            : 'The unique @handle others use to address this agent (e.g. @my-agent). Lowercase letters, numbers, and hyphens only.'
        }
      >
        <Input
          value={typed}
          placeholder="my-agent"
          spellCheck={false}
          autoComplete="off"
          onChange={({ target }) => form.change({ slug: target.value.toLowerCase().replace(/[^a-z0-9-]/g, '') })}
        />
      </Field>
      {isChanged && (
        <div className="flex items-center gap-2">
          <Button size="sm" disabled={isBusy || !typed || isLocked || isTaken} onClick={() => void rename()}>
            {isBusy ? 'Renaming…' : 'Rename'}
          </Button>
          <Button
            size="sm"
            variant="secondary"
            disabled={isBusy}
            onClick={() => {
              // Two separate states are reset: what `useChange` holds of the last attempt, and the
              // typed handle in the form. With the handle back at its saved value, both buttons
              // disappear.
              forget();
              form.undo('slug');
            }}
          >
            Cancel
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * Here `slug` is required, unlike in the panel's own props, because these parts are drawn only for
 * a saved agent.
 */
interface PartProps {
  form: AgentForm;
  slug: string;
}

/**
 * Slider, number input and button all edit the single value `daily_budget_usd`, in which null
 * stands for unlimited. Leaving unlimited through the button sets 0, not the number that stood
 * there before.
 */
function BudgetFields({ form, slug }: PartProps) {
  const budget = form.fields.daily_budget_usd;
  // Compared with null and not tested for truth, since a budget of 0 is a limit and not the lack
  // of one.
  const isUnlimited = budget === null;
  // The number input shares only `min`. A budget of 35 typed there is kept as 35, while the slider
  // is held at its end by `Math.min(35, 20)`. An amount between the slider's steps, such as 0.75,
  // can be typed as well.
  const limits = { min: 0, max: 20, step: 0.5 };
  const set = (daily_budget_usd: number | null) => form.change({ daily_budget_usd });
  return (
    <PanelSection title="Daily Budget Limit" text="Sets how much this agent can spend on token costs.">
      <SavedPart form={form} names={['daily_budget_usd']} slug={slug}>
        <div className="flex flex-wrap items-center gap-3">
          <Slider
            {...limits}
            aria-label="Daily budget"
            value={Math.min(budget ?? 0, limits.max)}
            disabled={isUnlimited}
            onChange={set}
            className="w-auto flex-1 basis-40"
          />
          <NumberInput
            aria-label="Daily budget in US dollars"
            min={limits.min}
            step="any"
            prefix="$"
            // Open also while unlimited: who empties it is about to type another number.
            value={budget}
            onChange={set}
            className="w-24"
          />
          <Button
            size="sm"
            variant={isUnlimited ? 'default' : 'secondary'}
            aria-pressed={isUnlimited}
            onClick={() => set(isUnlimited ? 0 : null)}
          >
            Unlimited
          </Button>
        </div>
      </SavedPart>
    </PanelSection>
  );
}

/**
 * Offers one choice for all of the agent's roles. `uniformRoleModel` reduces the models of the
 * roles to a single key, and a selection goes the other way: the key is parsed and spread over all
 * roles, which replaces a mixed assignment.
 */
function ModelField({ form, slug }: PartProps) {
  const settings = useSettingsStore();
  const { loadSettings, offeredError, isLoaded } = settings;
  // An error about the offered models counts at any time. The general settings error counts only
  // until the settings have been loaded, so that a later one doesn't claim that the models are
  // missing.
  const failure = offeredError ?? (isLoaded ? null : settings.error);
  // `void` makes the arrow function return undefined. An effect may return nothing but a cleanup
  // function, and the promise of `loadSettings` isn't one.
  useEffect(() => void loadSettings(), [loadSettings]);
  // The message about missing providers appears when this list has exactly one entry, so it
  // depends on `listModels` still returning one entry when nothing is on offer. It also waits
  // until loading has ended and no failure is shown, as a short list proves nothing before that.
  const options = listModels(settings);
  // Can be `MIXED_MODELS`, when the roles have no single model in common; the placeholder then
  // says so instead of asking for a selection.
  const value = uniformRoleModel(form.fields.models);
  return (
    <PanelSection
      title="Model"
      text="Select the model that powers this agent. Pricing is available in Settings > API & Pricing; models from your own API keys appear here when configured."
    >
      <SavedPart form={form} names={['models']} slug={slug}>
        <Field label="Model" hideLabel>
          <SearchSelect
            value={value}
            options={options}
            placeholder={value === MIXED_MODELS ? 'Mixed models' : 'Select model'}
            searchPlaceholder="Search models..."
            emptyText="No models found"
            onChange={(key) => form.change({ models: modelsForAllRoles(parseModelSelectionKey(key)) })}
          />
        </Field>
        {failure && (
          <RetryBox onRetry={() => void loadSettings()}>{`The models could not be loaded. ${failure}`}</RetryBox>
        )}
        {options.length === 1 && !settings.loading && !failure && (
          <MessageBox tone="info">
            No model providers available. Add a provider in Settings &gt; Custom API, or contact your admin to enable
            platform models.
          </MessageBox>
        )}
      </SavedPart>
    </PanelSection>
  );
}
