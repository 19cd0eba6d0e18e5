import { bridge } from '../../../platform';
import type { ServerEvent } from '../../../shared/types';

/** Sends one event to every open window, in call order. */
export function broadcast(event: ServerEvent): void {
  bridge.broadcast('server-event', JSON.stringify(event));
}
