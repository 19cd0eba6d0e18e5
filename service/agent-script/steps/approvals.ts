/** Requests that wait for the user outside the conversation. */
import { agentsOf } from '../../state/agents';
import { approvalsOf } from '../../state/approvals';
import type { Step } from '..';

export const steps: Record<string, Step> = {
  /** An agent program on one of the user's computers asks to act as this agent. */
  connect: ({ service, thread }, argument) => {
    const isNew = argument === 'new';
    const own = agentsOf(service).find(thread.userId, thread.agentSlug);
    const agent = isNew ? { name: 'Gardener', description: 'Looks after the garden plan', avatar_url: '' } : own;
    approvalsOf(service).request(thread.userId, {
      kind: 'local_agent_connection',
      description: 'Terminal helper wants to connect to your agent.',
      tool_input: {
        connection_kind: isNew ? 'create' : 'existing',
        runtime_label: 'Terminal helper',
        agent_slug: isNew ? 'gardener' : thread.agentSlug,
        agent_name: agent?.name,
        agent_description: agent?.description,
        agent_avatar_url: agent?.avatar_url,
        machine_name: 'Study',
        project_path: '~/Projects/garden',
      },
    });
  },

  /** A payment step waits to be completed in the browser. */
  wallet: ({ service, thread }) => {
    approvalsOf(service).request(thread.userId, {
      kind: 'wallet_user_action',
      description: 'Add a payment method, so that your agent can pay for the translation.',
      tool_input: { title: 'Add a payment method', source_label: 'Marketplace', context_title: 'Translate the manual' },
    });
  },
};
