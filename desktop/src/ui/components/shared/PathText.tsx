/** A path on one line. Where it doesn't fit its beginning goes: paths differ at their ends. */
export const PathText = ({ path }: { path: string }) => (
  <span className="block truncate text-left [direction:rtl]" title={path}>
    <bdi dir="ltr">{path}</bdi>
  </span>
);
