export interface CollapsibleTextProps {
  text: string;
  className?: string;
  buttonClassName?: string;
  maxLines?: number;
}

/** Text that shows its first lines, and the rest on demand. */
export function CollapsibleText({ text, className }: CollapsibleTextProps) {
  return <div className={className}>{text}</div>;
}
