/*
 * Installs a package in one of two ways that meet in `installFrom`: by a name picked from
 * marketplace results, or from a source that `gitSource` makes of the typed repository. Form,
 * results and error live in `InstallDialog`, while `MarketplaceSearch` shows what it is given and
 * calls back. The dialog can be closed while an install goes on, so a counter tells a late result
 * whether the dialog is still the one it was started from.
 */
import { type RefObject, useRef, useState } from 'react';
import { isSubmitEnterKey } from '../../lib/keys';
import { useChange } from '../../lib/useChange';
import {
  type InstallSource,
  type InstallTarget,
  installPackage,
  type MarketplacePluginSummary,
  type PackageKind,
  searchMarketplacePlugins,
} from '../../services/extensions';
import { LEAVE_HINT } from './AddDialog';
import { Button } from './Button';
import { Dialog } from './Dialog';
import { Field } from './Field';
import { Input } from './Input';
import { MessageBox } from './MessageBox';
import { OptionalLabel } from './OptionalLabel';
import { Spinner } from './Spinner';
import { Tabs } from './Tabs';

const kinds = {
  skill: {
    title: 'Install Skill',
    description: 'Install a skill from Git and make it available to this editor scope.',
    tabs: [{ id: 'git', label: 'Git URL' }],
  },
  plugin: {
    title: 'Install Plugin',
    description: 'Install a plugin from the marketplace or a Git repository.',
    tabs: [
      { id: 'marketplace', label: 'Marketplace' },
      { id: 'git', label: 'Git URL' },
    ],
  },
} as const;

const empty = { tab: '', search: '', repository: '', subdirectory: '' };

interface InstallDialogProps extends Omit<InstallTarget, 'scope'> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  kind: PackageKind;
  /** The level that it is installed for. */
  scope?: string;
  onInstalled?: () => void;
}

/** Installs a skill or a plugin from a repository, or a plugin from the marketplace. */
export function InstallDialog(props: InstallDialogProps) {
  const { open, onOpenChange, kind, scope = 'user', agentSlug, projectDir, onInstalled } = props;
  const { title, description, tabs } = kinds[kind];
  const [form, setForm] = useState(empty);
  const [results, setResults] = useState<MarketplacePluginSummary[] | null>(null);
  /** The plugin of the marketplace that was chosen last; empty for a repository. */
  const [chosen, setChosen] = useState('');
  const [error, setError] = useState<string | null>(null);
  // Kept apart from `install`, so that a running search doesn't block the install buttons, nor an
  // install the search. Both report to the one `error`.
  const search = useChange({ tell: setError });
  const install = useChange({ done: 'Installed.', tell: setError });
  // `form.tab` starts empty, which matches no tab and so gives the first: `marketplace` for a
  // plugin, `git` for a skill. The same fallback holds if `kind` changes: a kept `marketplace`
  // isn't among the tabs of a skill, so `git` is shown.
  const current = tabs.find(({ id }) => id === form.tab)?.id ?? tabs[0].id;

  // Sits on the search field or the repository field, whichever tab is drawn, so the dialog's
  // first focus finds the one that is there.
  const field = useRef<HTMLInputElement>(null);
  // Goes up with each `close`; a ref, as the waiting `installFrom` must see the present value and
  // not that of its render. An install begun at 0 and closed meanwhile finds 1 and doesn't shut
  // the dialog again.
  const opening = useRef(0);
  // A failed install stops before `onInstalled` and leaves the dialog and its input as they are.
  // After a success `onInstalled` runs even if the dialog was closed in the meantime, since the
  // package is there all the same.
  const installFrom = async (source: InstallSource) => {
    const own = opening.current;
    setChosen(source.source_type === 'marketplace' ? source.plugin_name : '');
    const isDone = await install.run(() => installPackage(source, kind, { scope, agentSlug, projectDir }));
    if (!isDone) return;
    onInstalled?.();
    // Somebody who didn't wait may have opened it again for the next one.
    if (own === opening.current) onOpenChange(false);
  };
  const close = () => {
    opening.current += 1;
    // What goes on without the dialog may fail yet, and is then to be sent again.
    if (!install.isBusy) {
      setForm(empty);
      setResults(null);
      setError(null);
    }
    onOpenChange(false);
  };

  return (
    <Dialog
      open={open}
      onClose={close}
      isBusy={install.isBusy}
      leaveHint={LEAVE_HINT}
      title={title}
      description={description}
      size="md"
      initialFocus={field}
    >
      {error && <MessageBox tone="error">{error}</MessageBox>}
      <Tabs
        label="Install from"
        tabs={tabs}
        current={current}
        onChange={(tab) => {
          // Spreading `form` keeps what was typed in the other tab; the error goes, as it came up
          // in the tab that is left.
          setForm({ ...form, tab });
          setError(null);
        }}
      >
        {current === 'marketplace' ? (
          <MarketplaceSearch
            field={field}
            text={form.search}
            onText={(text) => setForm({ ...form, search: text })}
            isSearching={search.isBusy}
            onSearch={() => search.run(async () => setResults(await searchMarketplacePlugins(form.search, kind)))}
            results={results}
            installing={install.isBusy ? chosen : null}
            onInstall={(name) => installFrom({ source_type: 'marketplace', plugin_name: name })}
          />
        ) : (
          <form
            className="flex flex-col gap-4"
            onSubmit={(event) => {
              event.preventDefault();
              // The submit button is disabled for a blank repository and during an install, and a
              // disabled one stops Enter in a field too, so neither case gets here.
              void installFrom(gitSource(form.repository, form.subdirectory));
            }}
          >
            <Field label="Repository URL or GitHub shorthand">
              <Input
                ref={field}
                placeholder="https://github.com/org/repo or org/repo"
                value={form.repository}
                onChange={({ target }) => setForm({ ...form, repository: target.value })}
              />
            </Field>
            <Field label={<OptionalLabel text="Subdirectory" />}>
              <Input
                placeholder="e.g. plugins/my-plugin"
                value={form.subdirectory}
                onChange={({ target }) => setForm({ ...form, subdirectory: target.value })}
              />
            </Field>
            <Button type="submit" className="self-end" disabled={!form.repository.trim() || install.isBusy}>
              {install.isBusy && <Spinner />}
              {title}
            </Button>
          </form>
        )}
      </Tabs>
    </Dialog>
  );
}

/**
 * Text with `://` in it is taken as a full address; `org/repo` becomes that path on GitHub. With
 * an empty subdirectory the spread adds nothing, so `plugin_path` is absent rather than empty.
 */
function gitSource(repository: string, subdirectory: string): InstallSource {
  const text = repository.trim();
  return {
    source_type: 'git',
    source_url: text.includes('://') ? text : `https://github.com/${text}`,
    ...(subdirectory && { plugin_path: subdirectory }),
  };
}

interface MarketplaceSearchProps {
  field: RefObject<HTMLInputElement | null>;
  text: string;
  onText: (text: string) => void;
  isSearching: boolean;
  onSearch: () => void;
  /** Nothing before the first search. */
  results: MarketplacePluginSummary[] | null;
  /** The one that is being installed; nothing while none is. */
  installing: string | null;
  onInstall: (name: string) => void;
}

/**
 * Keeps no state, so text and results outlast a switch to the other tab, which unmounts it. The
 * install buttons of all rows are off unless `installing` is `null`, and the row of that name
 * shows a spinner. During an install from a repository it is an empty string: buttons off, and no
 * named plugin matches.
 */
function MarketplaceSearch(props: MarketplaceSearchProps) {
  const { field, text, onText, isSearching, onSearch, results, installing, onInstall } = props;
  return (
    <div className="flex flex-col gap-4">
      <div className="flex gap-2">
        <Input
          ref={field}
          aria-label="Search plugins"
          placeholder="Search plugins..."
          value={text}
          onChange={({ target }) => onText(target.value)}
          onKeyDown={(event) => {
            // Enter doesn't go through the Search button, so its `disabled` wouldn't stop a second
            // search here.
            if (isSubmitEnterKey(event) && !isSearching) onSearch();
          }}
        />
        <Button variant="secondary" disabled={isSearching} onClick={onSearch}>
          {isSearching && <Spinner />}
          Search
        </Button>
      </div>
      {results?.length ? (
        <ul aria-label="Plugins found" className="divide-y divide-line rounded-lg border border-line">
          {results.map(({ name, description }) => (
            <li key={name} className="flex items-center gap-3 px-3 py-2.5">
              <div className="min-w-0 flex-1">
                <div className="font-medium wrap-anywhere text-ink-800">{name}</div>
                {description && <div className="line-clamp-2 text-sm text-ink-500">{description}</div>}
              </div>
              <Button
                variant="secondary"
                size="sm"
                aria-label={`Install ${name}`}
                disabled={installing !== null}
                onClick={() => onInstall(name)}
              >
                {installing === name && <Spinner size={12} />}
                Install
              </Button>
            </li>
          ))}
        </ul>
      ) : (
        <p role="status" className="text-ink-500">
          {results ? 'No plugins found. Try a different search term.' : 'Search the marketplace for available plugins.'}
        </p>
      )}
    </div>
  );
}
