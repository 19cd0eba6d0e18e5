/** What a remote client reports about its connection, on the message channel to the program that started it. */
export interface WorkspaceDiagnostic {
  event: string;
  details: Record<string, unknown>;
  /** When it happened, which may be long before it can be reported. */
  occurredAt?: string;
}

/** Nothing for any other message. */
export function readWorkspaceDiagnostic(message: unknown): WorkspaceDiagnostic | null {
  const { type, event, details, occurredAt } = (message ?? {}) as Record<string, unknown>;
  if (type !== 'workspace-diagnostic' || typeof event !== 'string' || !/^[a-z][a-z_]{0,63}$/.test(event)) return null;
  if (typeof details !== 'object' || !details || Array.isArray(details)) return null;
  const isTime = typeof occurredAt === 'string' && !Number.isNaN(Date.parse(occurredAt));
  return { event, details: details as Record<string, unknown>, ...(isTime && { occurredAt }) };
}
