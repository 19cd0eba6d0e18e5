import type { ClientEvent } from '../shared/types';

/** Acts on one event of the page; every answer is a server event. */
export async function handleClientEvent(_event: ClientEvent): Promise<void> {}
