/** What the composer has in common with the card that begins a session. */

export const composerFrame =
  'min-w-0 rounded-2xl border border-line-strong bg-raised transition-colors focus-within:border-ink-400';

export const sendButton = 'ml-1 rounded-lg disabled:bg-ink-900/10 disabled:text-ink-500 disabled:opacity-100';
