interface DiffViewProps {
  path: string;
  unifiedDiff: string;
}

/** The changes of one file. */
export function DiffView({ path }: DiffViewProps) {
  return <div>{path}</div>;
}
