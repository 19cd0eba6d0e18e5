import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Button } from '../shared/Button';
import { Menu, MenuItem, MenuSeparator } from '../shared/Menu';

interface ChoiceMenuProps {
  icon: ReactNode;
  /** What is chosen now. */
  label: string;
  /** The whole answer, where the label is a short form of it. */
  hint?: string;
  title: string;
  text: string;
  /** The choices. */
  children: ReactNode;
  /** Below the choices. */
  footer: ReactNode;
}

/** One of the start card's questions: a button that shows the answer, and a menu that explains the question. */
export const ChoiceMenu = ({ icon, label, hint, title, text, children, footer }: ChoiceMenuProps) => (
  <Menu className="w-80" trigger={<ChoiceButton icon={icon} label={label} hint={hint} question={title} />}>
    <div className="px-2.5 pt-2 pb-1.5">
      <div className="text-base font-medium text-ink-900">{title}</div>
      <div className="text-sm text-ink-500">{text}</div>
    </div>
    {children}
    <MenuSeparator />
    {footer}
  </Menu>
);

type ChoiceButtonProps = ComponentProps<'button'> &
  Pick<ChoiceMenuProps, 'icon' | 'label' | 'hint'> & { question: string };

function ChoiceButton({ icon, label, hint, question, ...rest }: ChoiceButtonProps) {
  return (
    <Button
      {...rest}
      variant="ghost-tint"
      size="sm"
      className="min-w-0 max-w-56 px-2 font-normal"
      title={hint}
      aria-label={`${question}: ${label}`}
    >
      {icon}
      <span className="min-w-0 truncate">{label}</span>
      <ChevronDown size={12} className="opacity-60" aria-hidden="true" />
    </Button>
  );
}

/** A sentence among the choices. */
export const ChoiceNote = ({ children }: { children: string }) => (
  <MenuItem disabled onSelect={() => undefined}>
    <span className="whitespace-normal">{children}</span>
  </MenuItem>
);
