/** Messages that others send into the conversation. */
import type { Step } from '..';
import { DELIVERY, OFFER } from '../deal';

/**
 * Both events below spread this first and then add their own `content` and `task_metadata`, so
 * they name the same sender and channel and differ only in the text and in the constant from
 * `../deal`.
 */
const fromPlatform = { channel: 'a2a', author_role: 'platform', sender_name: 'Studio North' };

export const steps: Record<string, Step> = {
  visitor: (turn) => {
    turn.emit('user_message', {
      content: 'Is the room booked for Friday?',
      sender_name: 'Robin',
      channel: 'slack',
      author_role: 'external',
    });
  },
  offer: (turn) => {
    turn.emit('user_message', { ...fromPlatform, content: 'Here is our offer.', task_metadata: OFFER });
  },
  delivery: (turn) => {
    turn.emit('user_message', { ...fromPlatform, content: 'The icons are ready.', task_metadata: DELIVERY });
  },
};
