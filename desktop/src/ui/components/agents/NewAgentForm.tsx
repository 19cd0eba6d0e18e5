/*
 * Makes a new agent from defaults or from the draft of a copy. The outer component picks a key for
 * the draft, and the inner form keeps typed fields and a chosen photo under that key. On submit
 * the fields are turned into a card, a config and a project, and the agent is created from them.
 * Kept edits are dropped after a success or a cancel, while a failed creation leaves them in place
 * for another try. The photo is uploaded last, since it is addressed to the slug of an agent that
 * has to exist first.
 */
import { useMemo, useState } from 'react';
import { defaultAgentCard, defaultAgentConfig, recordParts } from '../../store/agent-fields';
import { forgetEdits, useAgentForm } from '../../store/useAgentEdits';
import { useAgentsStore } from '../../store/useAgentsStore';
import { AvatarChoice } from '../shared/AvatarChoice';
import { Button } from '../shared/Button';
import { MessageBox } from '../shared/MessageBox';
import { Spinner } from '../shared/Spinner';
import { useDefaultWorkspacePath, useSlugTaken } from './AgentEditor';
import { hasAvatarPresets, randomAvatarPresetUrl } from './avatar-presets';
import { photoFile, useNewAgentPhoto } from './new-agent-photo';
import { BasicsPanel } from './panels/BasicsPanel';

/** A new agent, from nothing or from a copy. What is typed waits until it is created or given up. */
export function NewAgentForm() {
  const draft = useAgentsStore((state) => state.newAgentDraft);
  // No handle has a blank in it: the changes of this form are never taken for those of an agent.
  const key = draft?.cloneSourceSlug ? `copy of ${draft.cloneSourceSlug}` : 'new agent';
  // The key is given twice because React doesn't pass key on as a prop. A changed key mounts a
  // fresh form: going from "new agent" to "copy of research" carries over neither the first
  // picture nor the photo nor the creating state.
  return <Form key={key} formKey={key} />;
}

function Form({ formKey }: { formKey: string }) {
  const { newAgentDraft: draft, creationError, cancelNewAgent, createAgent, uploadAgentAvatar } = useAgentsStore();
  // Drawn once per mounted form. Drawn during render, the picture would change with each
  // keystroke. It is empty when the build names no preset host.
  const [firstPicture] = useState(() => randomAvatarPresetUrl());
  const agent = useMemo(() => {
    // With no draft at all, card and config take their defaults and rest is empty. A draft may
    // also carry just some of the parts.
    const { card = defaultAgentCard(), config = defaultAgentConfig(), ...rest } = draft ?? {};
    // A copy keeps the picture it came with; the drawn one fills in for an empty address too,
    // hence || and not ??.
    return { ...rest, config, card: { ...card, avatar_url: card.avatar_url || firstPicture } };
  }, [draft, firstPicture]);
  const form = useAgentForm({ key: formKey, agent });
  const photo = useNewAgentPhoto(formKey);
  const [isCreating, setCreating] = useState(false);
  const { fields } = form;
  // The trimmed handle is what gets checked, shown and created, so surrounding blanks can't make a
  // taken handle look free.
  const slug = fields.slug.trim();
  const isTaken = useSlugTaken(slug);
  const defaultWorkspacePath = useDefaultWorkspacePath(slug);

  const canCreate = !isCreating && fields.name.trim() !== '' && slug !== '' && !isTaken;
  const create = async () => {
    setCreating(true);
    const { workspace } = fields;
    // A typed path wins, then the default path for this handle, then an empty string while no
    // default is known.
    const placed = { ...workspace, workspace_path: workspace.workspace_path || defaultWorkspacePath || '' };
    const { card, config, project } = recordParts(agent, { ...fields, workspace: placed });
    // Without a computer the agent works on this one, in a folder of its own.
    const home = workspace.machine_id ? project : undefined;
    // A falsy result ends here with the typed fields and the photo still kept. The reason is shown
    // from creationError in the store.
    const isDone = await createAgent(slug, card, config, home, fields.soul_md, fields.identity_md);
    setCreating(false);
    if (!isDone) return;
    forgetEdits(formKey);
    photo.forget();
    // The photo is still readable after forget, because this object belongs to the render in which
    // create began; forget changes the state of later renders. The upload isn't awaited, as the
    // agent already exists by then.
    if (photo.photo) void uploadAgentAvatar(slug, photoFile(photo.photo));
  };

  return (
    <section aria-label="New Agent" className="min-w-0 flex-1 overflow-y-auto">
      <form
        className="mx-auto flex w-full max-w-[52rem] flex-col gap-8 px-8 py-8 max-sm:px-4 max-sm:py-5"
        onSubmit={(event) => {
          event.preventDefault();
          if (canCreate) void create();
        }}
      >
        <header data-app-guidance="agent-settings" className="flex flex-wrap items-center gap-x-5 gap-y-3">
          <AvatarChoice
            url={photo.url ?? fields.avatar_url}
            name={fields.name || 'Agent'}
            slug={slug}
            disabled={isCreating}
            onPhoto={photo.choose}
            onShuffle={
              hasAvatarPresets
                ? async () => {
                    // A chosen photo covers avatar_url in the picture above and would be uploaded
                    // after creation, so it has to go before a preset can count.
                    photo.forget();
                    // The present address is passed so that a different picture comes back. With
                    // number 108 showing and 108 drawn again, (108 % 108) + 1 gives number 1.
                    form.change({ avatar_url: randomAvatarPresetUrl(fields.avatar_url) });
                  }
                : undefined
            }
          />
          <div className="min-w-0 flex-1 basis-40">
            <h1 className="text-xl font-semibold text-ink-900">New Agent</h1>
            {slug && <p className="wrap-anywhere text-ink-500">@{slug}</p>}
          </div>
          <div className="flex items-center gap-2">
            <Button
              variant="secondary"
              disabled={isCreating}
              onClick={() => {
                // Giving up clears both stores of kept work, the fields and the photo. Otherwise
                // the next form with the same key would begin with the old photo.
                forgetEdits(formKey);
                photo.forget();
                cancelNewAgent();
              }}
            >
              Cancel
            </Button>
            <Button type="submit" disabled={!canCreate}>
              {isCreating && <Spinner />}
              {isCreating ? 'Saving...' : 'Create'}
            </Button>
          </div>
        </header>
        {creationError ? (
          <MessageBox tone="error">{creationError}</MessageBox>
        ) : (
          draft?.cloneWarning && <MessageBox tone="warning">{draft.cloneWarning}</MessageBox>
        )}
        <BasicsPanel form={form} slugTaken={isTaken} defaultWorkspacePath={defaultWorkspacePath} />
      </form>
    </section>
  );
}
