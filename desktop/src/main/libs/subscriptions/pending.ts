/** Asks the page again what waits for the user, once the page is ready and the sessions are in line with the service. */
export async function maybeBroadcastPendingInterrupts(): Promise<void> {}
