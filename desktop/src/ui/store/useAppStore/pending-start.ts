/** A start that was sent and has neither become a session nor been refused. */
export const NO_PENDING_START = { pendingStart: false, pendingStartPrompt: null, pendingStartItem: null };
