interface PathTextProps {
  path: string;
  /** The whole path, where a short form is shown. */
  title?: string;
}

/** A path on one line. Where it doesn't fit its beginning goes: paths differ at their ends. */
export const PathText = ({ path, title = path }: PathTextProps) => (
  <span className="block truncate text-left [direction:rtl]" title={title}>
    <bdi dir="ltr">{path}</bdi>
  </span>
);
