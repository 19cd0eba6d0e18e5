/** What somebody agrees to who deletes an agent, wherever they do. */
export const AGENT_REMOVAL_TEXT =
  'Permanently delete this agent and all of its configuration. This cannot be undone. Its conversations are deleted with it.';
