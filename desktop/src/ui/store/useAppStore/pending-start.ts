/** A start that was sent and has neither become a session nor been refused. */
export const NO_PENDING_START = { pendingStart: false, pendingStartPrompt: null, pendingStartItem: null };

/** Text typed since the start was sent stays, below what comes back. */
export const joinPrompts = (...texts: string[]): string => texts.filter((text) => text.trim()).join('\n\n');
