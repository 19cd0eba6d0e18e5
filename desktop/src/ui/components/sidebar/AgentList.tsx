/*
 * Shows the user's agents as a searchable list, with a button for a new one and a dialog before
 * one is deleted. Agents, selection and errors come from the agents store; only the search text
 * and the agent about to be deleted are kept here. Rows report what was chosen, and the list
 * passes it to the store or, for a removal, opens the dialog. When no row is left to show,
 * `EmptyList` reads the same store to tell why.
 */
import { Plus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import type { AgentRecord } from '../../../shared/types';
import { useChange } from '../../lib/useChange';
import { removeAgent } from '../../store/useAgentEdits';
import { takeAgentsError, useAgentsStore } from '../../store/useAgentsStore';
import { AGENT_REMOVAL_TEXT } from '../agents/agent-removal-text';
import { Button } from '../shared/Button';
import { Dialog } from '../shared/Dialog';
import { EmptyState } from '../shared/EmptyState';
import { MessageBox } from '../shared/MessageBox';
import { SearchField } from '../shared/SearchField';
import { AgentListItem } from './AgentListItem';
import { RowWindow } from './RowWindow';

/**
 * Missing fields are dropped, and the line breaks keep a search from matching across the end of
 * one field and the start of the next.
 */
const searchTextOf = ({ slug, card }: AgentRecord): string =>
  [slug, card.name, card.description].filter(Boolean).join('\n').toLowerCase();

/** The user's own agents. */
export function AgentList() {
  const store = useAgentsStore();
  const { agents, selectedAgentSlug, saving, error, creationError, loadAgents } = store;
  const [query, setQuery] = useState('');
  // The record itself is kept, so the dialog still has its name and slug if the list changes
  // meanwhile. Null takes the dialog away, and its error with it.
  const [leaving, setLeaving] = useState<AgentRecord | null>(null);

  useEffect(() => {
    void loadAgents();
  }, [loadAgents]);

  // Lower case like `searchTextOf`, or capitals would never match. An empty search is contained in
  // every text and so lists all agents.
  const wanted = query.trim().toLowerCase();
  const listed = useMemo(() => agents.filter((agent) => searchTextOf(agent).includes(wanted)), [agents, wanted]);

  // The store's error appears above the rows only if there are agents and none is selected;
  // without agents `EmptyList` shows it instead. A failed creation is reported here unless the new
  // agent's own page is open.
  return (
    <section aria-label="Agents" className="flex min-h-0 flex-1 flex-col">
      <div className="p-2">
        <Button variant="panel-solid" size="none" className="h-8 w-full" onClick={() => store.startNewAgent()}>
          <Plus size={14} aria-hidden="true" />
          New Agent
        </Button>
      </div>
      {/* The page of a chosen agent says it there. */}
      {error && agents.length > 0 && selectedAgentSlug === null && (
        <MessageBox tone="error" className="mx-2 mb-2 text-sm">
          {error}
        </MessageBox>
      )}
      {creationError && selectedAgentSlug !== 'new' && (
        <MessageBox tone="error" className="mx-2 mb-2 text-sm">
          New Agent: {creationError}
        </MessageBox>
      )}
      <div className="flex min-h-0 flex-1 flex-col" data-app-guidance="agents-list">
        {listed.length === 0 ? (
          <EmptyList />
        ) : (
          <RowWindow
            items={listed}
            keyOf={({ slug }) => slug}
            rowHeight={52}
            label="Your agents"
            topKey={wanted}
            currentKey={selectedAgentSlug}
          >
            {(agent, isTabStop) => (
              <AgentListItem
                agent={agent}
                selected={agent.slug === selectedAgentSlug}
                saving={saving}
                isTabStop={isTabStop}
                onSelect={() => store.selectAgent(agent.slug)}
                onDuplicate={() => void store.cloneAgentToDraft(agent.slug)}
                onRemove={() => setLeaving(agent)}
              />
            )}
          </RowWindow>
        )}
      </div>
      <div className="p-2">
        <SearchField label="Search agents" value={query} onChange={setQuery} />
      </div>
      {leaving && <RemovalDialog agent={leaving} onClose={() => setLeaving(null)} />}
    </section>
  );
}

function RemovalDialog({ agent: { slug, card }, onClose }: { agent: AgentRecord; onClose: () => void }) {
  const { isBusy, error, run } = useChange({ done: 'Deleted.' });
  // The dialog closes only after success. On failure it stays open with the message, and Delete
  // Agent can be pressed again.
  const remove = async () => {
    const isDone = await run(async () => {
      // `removeAgent` tells of failure by its result, so that is turned into an exception for
      // `run`. The store's own message is preferred to the general one.
      if (!(await removeAgent(slug))) throw new Error(takeAgentsError() ?? 'The agent was not deleted.');
    });
    if (isDone) onClose();
  };
  return (
    <Dialog
      open
      isBusy={isBusy}
      onClose={onClose}
      title={`Delete ${card.name || slug}?`}
      description={AGENT_REMOVAL_TEXT}
      footer={
        <>
          <Button variant="secondary" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={isBusy} onClick={() => void remove()}>
            Delete Agent
          </Button>
        </>
      }
    >
      {error && <MessageBox tone="error">{error}</MessageBox>}
    </Dialog>
  );
}

/**
 * Rendered only when no row is listed, and the order of the checks matters. Agents that exist must
 * have been filtered out by the search; after that, loading goes before an error, so a retry shows
 * its progress rather than the old message.
 */
function EmptyList() {
  const { agents, loading, error, loadAgents } = useAgentsStore();
  if (agents.length) return <EmptyState title="No matching agents" text="Try a different name or keyword." />;
  if (loading) return <EmptyState title="Loading agents" text="Agent configurations will appear here." />;
  if (!error) return <EmptyState title="No agents yet" text="Create one to get started." />;
  return (
    <EmptyState
      title="Your agents could not be loaded."
      text={error}
      action={
        <Button variant="secondary" size="sm" onClick={() => void loadAgents(true)}>
          Retry
        </Button>
      }
    />
  );
}
