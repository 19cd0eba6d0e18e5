/** Tells whether an answer is still wanted: only the newest request of a key counts, and none from before `forget`. */
export function newestByKey(): { begin: (key: string) => () => boolean; forget: () => void } {
  const newest = new Map<string, object>();
  return {
    begin: (key) => {
      const mine = {};
      newest.set(key, mine);
      return () => newest.get(key) === mine;
    },
    forget: () => newest.clear(),
  };
}
