/** The way to the signed-in user's session store and to the page's server events. */
export { broadcast } from './broadcast';
export * from './events';
export { broadcastSessionHistory } from './history';
export { broadcastHydratedPendingInterrupt } from './interrupts';
export { getSessionStore } from './store';
