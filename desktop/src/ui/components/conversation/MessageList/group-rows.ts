/** Rows that stand together in one element. */
export interface RowGroupRange {
  key: string;
  from: number;
  to: number;
  /** A turn that had a runway while the list was shown. */
  isTurn: boolean;
}

export const GROUP_ROWS = 50;

/**
 * Cuts a transcript into groups. `starts` remembers where groups begin, so that a row stays in its group, and with it
 * what the user has opened there, while older pages come in front and new messages behind.
 */
export function groupRows(
  keys: readonly string[],
  turnKeys: ReadonlySet<string>,
  starts: Set<string>,
): RowGroupRange[] {
  const groups: RowGroupRange[] = [];
  let group: RowGroupRange | undefined;
  for (const [position, key] of keys.entries()) {
    const isTurn = turnKeys.has(key);
    const isFull = group && !group.isTurn && (starts.has(key) || position - group.from >= GROUP_ROWS);
    if (!group || isTurn || isFull) {
      starts.add(key);
      group = { key, from: position, to: position, isTurn };
      groups.push(group);
    }
    group.to = position + 1;
  }
  return groups;
}
