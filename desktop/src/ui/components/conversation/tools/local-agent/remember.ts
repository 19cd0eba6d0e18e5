/**
 * Keeps the answers of a function for as long as the list that they were made from lives. A transcript is built anew
 * with each piece that an agent sends, and asks the same of the same lists every time.
 */
export function rememberByList<Answer>(read: (list: readonly unknown[]) => Answer) {
  const known = new WeakMap<readonly unknown[], { answer: Answer }>();
  return (value: unknown): Answer | undefined => {
    if (!Array.isArray(value)) return undefined;
    const held = known.get(value) ?? { answer: read(value) };
    known.set(value, held);
    return held.answer;
  };
}
