/** Sends the first page of a session that the page should load again. */
export async function broadcastSessionHistory(_sessionId: string): Promise<void> {}
