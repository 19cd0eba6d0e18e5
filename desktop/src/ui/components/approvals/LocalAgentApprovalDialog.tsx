/*
 * Presents one connection request of a local agent program and returns the user's yes or no. The
 * request's `tool_input` supplies the wording, the agent card and the rows on where the request
 * comes from. Pressing a button records the answer locally and passes it to the parent, whose
 * `acting` then disables both buttons and puts the progress text on the pressed one.
 */
import { type ReactNode, useState } from 'react';
import type { LocalAgentConnectionRequest, LocalAgentOrigin } from '../../../shared/types';
import { AgentAvatar } from '../shared/AgentAvatar';
import { Button } from '../shared/Button';
import { CollapsibleText } from '../shared/CollapsibleText';
import { PathText } from '../shared/PathText';
import { Spinner } from '../shared/Spinner';
import { Details, RequestSheet } from './RequestSheet';
import { useFirstFocus } from './useFirstFocus';

interface LocalAgentApprovalDialogProps {
  permission: LocalAgentConnectionRequest;
  acting: boolean;
  error: string;
  /** Of the signed-in user, who owns the agent. */
  username?: string | null;
  /**
   * Includes this request, so the footer mentions the number only above 1.
   */
  pendingCount?: number;
  onDecision: (allow: boolean) => void;
}

/** Asks whether an agent program on one of the user's machines may act as one of their agents. */
export function LocalAgentApprovalDialog(props: LocalAgentApprovalDialogProps) {
  const { permission, acting, error, username, pendingCount = 1, onDecision } = props;
  const { tool_input: input } = permission;
  // Any other kind counts as an existing agent, which changes the wording and allows the previous
  // connection to be shown.
  const isNew = input.connection_kind === 'create';
  const app = appOf(input);
  // The ref goes to the Deny button, not to the one that approves.
  const deny = useFirstFocus(acting);
  // Matters only while `acting` is true. It starts as true, so if a decision is being sent without
  // a press here, the approving button shows the progress.
  const [answer, setAnswer] = useState(true);

  const decide = (allow: boolean) => {
    // Recorded along with the call, so that the right button says "Denying..." or "Approving..."
    // once `acting` turns true.
    setAnswer(allow);
    onDecision(allow);
  };
  // The agent card needs a slug and is left out without one. The previous connection appears only
  // for an existing agent that had one, so the user can compare old and new origin.
  return (
    <RequestSheet
      title={isNew ? 'Create and connect this agent?' : 'Allow this agent connection?'}
      note="Only allow this if you started the session. It can receive tasks and read and send Kavu messages as this agent. You can disconnect it later from the agent profile."
      error={error}
      footer={
        <div className="flex flex-wrap items-center justify-end gap-2">
          {pendingCount > 1 && (
            <span className="mr-auto text-sm text-ink-500">{pendingCount} approval requests waiting</span>
          )}
          <Button ref={deny} variant="secondary" disabled={acting} onClick={() => decide(false)}>
            {acting && !answer ? <Busy text="Denying..." /> : 'Deny'}
          </Button>
          <Button disabled={acting} onClick={() => decide(true)}>
            {acting && answer ? <Busy text="Approving..." /> : isNew ? 'Create and connect' : 'Allow connection'}
          </Button>
        </div>
      }
    >
      <p className="-mt-2 wrap-anywhere text-ink-600">
        <span className="font-medium text-ink-900">{app}</span>
        {isNew
          ? ' wants to create an external Kavu agent and act as this identity.'
          : ' wants to act as this existing external Kavu agent.'}
      </p>
      {input.agent_slug && <AgentCard {...input} slug={input.agent_slug} username={username} />}
      <Details title="Requested by" rows={originRows(input)} />
      {!isNew && input.previous_connection && (
        <Details title="Previous connection" rows={originRows(input.previous_connection)} />
      )}
    </RequestSheet>
  );
}

const Busy = ({ text }: { text: string }) => (
  <>
    <Spinner /> {text}
  </>
);

/**
 * Only a null or undefined label is replaced; an empty one stays empty.
 */
const appOf = ({ runtime_label }: LocalAgentOrigin): string => runtime_label ?? 'Local session';

/**
 * Serves both the present request and the previous connection, so their rows come in the same
 * order. Without a project path, that missing value is passed on in place of the element.
 */
const originRows = (origin: LocalAgentOrigin): [string, ReactNode][] => [
  ['App', appOf(origin)],
  ['Machine', origin.machine_name],
  [
    'Folder',
    origin.project_path && (
      <span className="font-mono text-sm leading-5">
        <PathText path={origin.project_path} />
      </span>
    ),
  ],
];

/**
 * The slug is required here although the request may lack it; the dialog checks for it before
 * rendering the card.
 */
type AgentCardProps = Pick<
  LocalAgentConnectionRequest['tool_input'],
  'agent_name' | 'agent_avatar_url' | 'agent_description'
> & { slug: string; username?: string | null };

const AgentCard = ({ slug, username, agent_name, agent_avatar_url, agent_description }: AgentCardProps) => (
  <div className="flex items-start gap-3 rounded-lg bg-ink-900/5 p-3">
    <AgentAvatar avatarUrl={agent_avatar_url} name={agent_name} slug={slug} size={48} />
    <div className="min-w-0 wrap-anywhere">
      <p className="font-medium text-ink-900">{agent_name ?? slug}</p>
      <p className="text-ink-500">{username ? `@${username}/${slug}` : `@${slug}`}</p>
      {agent_description && <CollapsibleText text={agent_description} maxLines={3} className="mt-1 text-ink-700" />}
    </div>
  </div>
);
