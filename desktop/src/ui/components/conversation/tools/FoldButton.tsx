import { Button } from '../../shared/Button';

interface FoldButtonProps {
  isOpen: boolean;
  /** What comes into sight, such as "4 more lines". */
  hidden: string;
  onToggle: () => void;
}

/** Shows the rest of something long, and puts it away again. */
export const FoldButton = ({ isOpen, hidden, onToggle }: FoldButtonProps) => (
  <Button variant="text" size="none" className="rounded-xs py-0.5 text-sm" aria-expanded={isOpen} onClick={onToggle}>
    <span aria-hidden="true" className="text-[8px]">
      {isOpen ? '▲' : '▼'}
    </span>
    {isOpen ? 'Collapse' : `Show ${hidden}`}
  </Button>
);
