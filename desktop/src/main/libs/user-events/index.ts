/** The standing stream of events that concern the user as a whole. */
export { lookForMissedChanges, startUserEventStreamLoop, stopUserEventStreamLoop } from './loop';
