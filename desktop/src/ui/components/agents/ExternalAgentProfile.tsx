/*
 * Shows the profile of an agent that has an external runtime binding, and renders nothing for one
 * without it. Description and visibility are edited through one shared form, but each sits in a
 * SavedPart of its own with its own save function. App, machine and folder come from the binding
 * and can't be edited here. Disconnecting posts to the local API and then reloads the agents, and
 * the fresh record decides whether the button or the reconnect hint is shown. The conversations at
 * the bottom come from a separate store that is filled on mount.
 */
import { AppWindow, Folder, type LucideIcon, MessageCircle, Monitor } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import type { AgentRecord } from '../../../shared/types';
import { formatRelativeTime } from '../../lib/format';
import { useChange } from '../../lib/useChange';
import { apiJson } from '../../services/api-client';
import { agentKey } from '../../store/agent-records';
import { useA2AStore } from '../../store/useA2AStore';
import { saveDescription, saveSwitches, useAgentForm } from '../../store/useAgentEdits';
import { useAgentsStore } from '../../store/useAgentsStore';
import { showConversation } from '../a2a/compose-target';
import { sortConversationsByUpdated } from '../a2a/conversation-display';
import { describeConversation } from '../a2a/conversation-list';
import { useCurrentUser } from '../a2a/useCurrentUser';
import { Button } from '../shared/Button';
import { EmptyState } from '../shared/EmptyState';
import { Field } from '../shared/Field';
import { List, ListItem } from '../shared/List';
import { MessageBox } from '../shared/MessageBox';
import { Textarea } from '../shared/Textarea';
import { AgentPicture } from './AgentPicture';
import { agentRuntimeLabel, externalRuntime } from './external-runtime';
import { useVisibility, VisibilityChoice } from './panels/AgentsPanel';
import { PanelSection } from './panels/PanelSection';
import { SavedPart } from './panels/SavedPart';
import { useAgentChat } from './useAgentChat';

/** An agent that another program runs: what others see of it is changed here, the rest there. */
export function ExternalAgentProfile({ agent }: { agent: AgentRecord }) {
  const { slug, card } = agent;
  const binding = externalRuntime(agent);
  // Both SavedPart blocks below work on this one form and name the fields they are answerable for:
  // description in one, is_public and discoverable_by in the other.
  const form = useAgentForm({ key: agentKey(agent), agent });
  const chat = useAgentChat(agent);
  const error = useAgentsStore((state) => state.error);
  // Held here and not inside VisibilityChoice, because the SavedPart around it needs isForNobody
  // from the same state: "restricted" with nobody listed yet must not be saved.
  const visibility = useVisibility(form);
  const disconnection = useChange({ failure: 'Unable to disconnect this agent.' });
  // The early returns stand below the hooks on purpose. React needs the same hooks in the same
  // order at each render, and a binding can come or go while this component stays mounted.
  if (!binding) return null;
  // A card from the chat hook takes the place of the whole profile, not just of the Message
  // button.
  if (chat.card) return chat.card;

  // An empty card name falls back to the slug as well, so the heading and the section label have
  // some text.
  const name = card.name || slug;
  const app = agentRuntimeLabel(binding.runtime);
  // Runs inside the change hook, whose isBusy disables the button and whose error is shown beneath
  // it. The wording for a failure is given where the hook is called.
  const disconnectExternalAgent = () =>
    disconnection.run(async () => {
      // The id becomes one segment of the path. Without the encoding, a slash or question mark in
      // it would lead to another address.
      await apiJson(`/api/local-agent-runtime/bindings/${encodeURIComponent(binding.id)}/disconnect`, {
        method: 'POST',
      });
      // Comes after the request has succeeded; a rejected request skips it. The page keeps no copy
      // of the status, so without this reload the binding would still read "active" and the
      // Disconnect button would stay.
      await useAgentsStore.getState().loadAgents(true);
    });
  return (
    <section aria-label={name} className="min-w-0 flex-1 overflow-y-auto">
      <div className="mx-auto flex w-full max-w-2xl flex-col gap-8 px-8 py-8 max-sm:px-4 max-sm:py-5">
        <header className="flex flex-wrap items-center gap-x-5 gap-y-3">
          <AgentPicture url={card.avatar_url} name={name} slug={slug} />
          <div className="min-w-0 flex-1 basis-40">
            <h1 className="text-xl font-semibold wrap-anywhere text-ink-900">{name}</h1>
            <p className="wrap-anywhere text-ink-500">{chat.address}</p>
          </div>
          <Button disabled={!chat.canOpen} onClick={() => void chat.open()}>
            <MessageCircle size={14} aria-hidden="true" />
            Message
          </Button>
        </header>
        {error && <MessageBox tone="error">{error}</MessageBox>}
        <SavedPart form={form} names={['description']} slug={slug} save={saveDescription}>
          <Field
            label="Description"
            hint="Shown in the agent directory and used by other agents to decide whether to delegate tasks here."
          >
            <Textarea
              rows={2}
              value={form.fields.description}
              placeholder="What this agent does..."
              onChange={({ target }) => form.change({ description: target.value })}
            />
          </Field>
        </SavedPart>
        <dl className="divide-y divide-line rounded-lg border border-line">
          <ProfileInfoRow Icon={AppWindow} label="App" value={app} />
          <ProfileInfoRow Icon={Monitor} label="Machine" value={binding.machine_name || 'Unknown machine'} />
          <ProfileInfoRow Icon={Folder} label="Folder" value={binding.project_path || 'Not provided'} isPath />
        </dl>
        <PanelSection title="Visibility" text="Controls who can find and message this agent.">
          <SavedPart
            form={form}
            names={['is_public', 'discoverable_by']}
            slug={slug}
            save={saveSwitches}
            disabled={visibility.isForNobody}
          >
            <VisibilityChoice form={form} visibility={visibility} />
          </SavedPart>
        </PanelSection>
        <div className="flex flex-col items-start gap-2">
          {binding.status === 'active' ? (
            <Button variant="secondary" disabled={disconnection.isBusy} onClick={() => void disconnectExternalAgent()}>
              {disconnection.isBusy ? 'Disconnecting...' : 'Disconnect'}
            </Button>
          ) : (
            <p className="text-ink-600">Reconnect from {app} to resume this agent.</p>
          )}
          {disconnection.error && <MessageBox tone="error">{disconnection.error}</MessageBox>}
        </div>
        <ExternalConversations slug={slug} />
      </div>
    </section>
  );
}

/**
 * One line of the facts that the binding supplies. The caller puts in the replacement text for a
 * missing machine or folder, so value is a plain string here.
 */
interface ProfileInfoRowProps {
  Icon: LucideIcon;
  label: string;
  value: string;
  /**
   * Sets the value in a monospaced face.
   */
  isPath?: boolean;
}

/**
 * A long value is cut off at the end of the row, so the full text is also given as the title and
 * can be read by hovering.
 */
const ProfileInfoRow = ({ Icon, label, value, isPath }: ProfileInfoRowProps) => (
  <div className="flex min-h-10 items-center gap-3 px-3">
    <Icon size={14} className="shrink-0 text-ink-500" aria-hidden="true" />
    <dt className="text-ink-600">{label}</dt>
    <dd
      title={value}
      className={`min-w-0 flex-1 truncate text-right text-ink-800 ${isPath ? 'font-mono text-sm' : ''}`}
    >
      {value}
    </dd>
  </div>
);

/**
 * Lists the conversations this agent takes part in. Opening one hands its id to showConversation.
 */
function ExternalConversations({ slug }: { slug: string }) {
  const user = useCurrentUser();
  // Takes the stored list whole and leaves the narrowing to the useMemo below, so filtering and
  // sorting run again when the list or the slug changes and not at every render.
  const all = useA2AStore((state) => state.conversations);
  // Asks for the conversations once, on mount. The void matters: an effect may return nothing or a
  // cleanup function, and a returned promise would be neither.
  useEffect(() => void useA2AStore.getState().ensureConversationsLoaded(), []);
  // An agent can stand on either side of a conversation, so a match on agent_slug or on
  // local_agent_slug is enough. Hidden ones are left out. The filter makes a new array, so the
  // sorting can't reorder the one in the store.
  const listed = useMemo(
    () =>
      sortConversationsByUpdated(
        all.filter((one) => one.visibility !== 'hidden' && (one.agent_slug === slug || one.local_agent_slug === slug)),
      ),
    [all, slug],
  );
  return (
    <PanelSection title="A2A conversations">
      {listed.length === 0 ? (
        <EmptyState title="No A2A conversations yet." />
      ) : (
        <List label="A2A conversations">
          {listed.map((conversation) => (
            <ListItem
              key={conversation.id}
              title={describeConversation(conversation, user).title}
              detail={conversation.last_message?.trim() || 'No messages yet'}
              end={
                <span className="text-sm text-ink-500">
                  {formatRelativeTime(conversation.updated_at, { shortDate: true })}
                </span>
              }
              onOpen={() => showConversation(conversation.id)}
            />
          ))}
        </List>
      )}
    </PanelSection>
  );
}
