import type { SessionMessage } from '../../../../shared/types';
import type { EventCardProps } from './EventCard';
import { MessageRow } from './MessageRow';

export interface RowsProps extends Omit<EventCardProps, 'event'> {
  messages: readonly SessionMessage[];
  keys: readonly string[];
  /** They are the newest of the transcript. */
  isEnd: boolean;
  isRunning: boolean;
  /** From here on they have come while the list was being looked at. */
  firstNew: number;
  /** From here on their cards are drawn; rows before only keep their places. */
  firstDrawn: number;
}

/** Neighbouring messages, each in its row. */
export const Rows = ({ messages, keys, isEnd, firstNew, firstDrawn, ...rest }: RowsProps) =>
  keys.map((key, index) => (
    <MessageRow
      key={key}
      messageKey={key}
      message={messages[index]!}
      isLast={isEnd && index === keys.length - 1}
      isNew={index >= firstNew}
      isWanted={index >= firstDrawn}
      {...rest}
    />
  ));
