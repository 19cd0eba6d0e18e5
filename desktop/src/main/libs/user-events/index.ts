/** The standing stream of events that concern the user as a whole. */
export { startUserEventStreamLoop, stopUserEventStreamLoop } from './loop';
