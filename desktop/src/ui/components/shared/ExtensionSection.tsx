import { Plus } from 'lucide-react';
import { createContext, Fragment, type ReactNode, type RefObject, useContext, useEffect, useState } from 'react';
import { useScopeOrderedItems } from '../../lib/config-scopes';
import { type Change, useChange } from '../../lib/useChange';
import { withKeys } from '../../lib/with-keys';
import { Button } from './Button';
import type { RowFrame } from './ExtensionRow';
import { MessageBox } from './MessageBox';

/** What every section of extensions takes from the place where it stands. */
export interface SectionLook {
  /** In place of the section's own words for an empty list. */
  emptyHint?: ReactNode;
  /** Above a list that has something in it. */
  description?: ReactNode;
  hideTitle?: boolean;
  /** Receives what opens the dialog that adds something; with a hidden title it stands for the section's button. */
  openDialogRef?: RefObject<(() => void) | null>;
}

export interface SectionDialogProps {
  open: boolean;
  onClose: () => void;
}

interface ExtensionSectionProps<Item> {
  look: SectionLook;
  title: string;
  items: readonly Item[];
  /** These three stay the same functions. */
  scopeOf: (item: Item) => string;
  /** By which an entry is switched on and off. */
  keyOf: (item: Item) => string;
  row: (item: Item, frame: RowFrame) => ReactNode;
  /** Keys of what is switched on; without them all is. */
  enabled?: ReadonlySet<string>;
  /** Present where entries can be switched. */
  onToggle?: (key: string, isOn: boolean) => void;
  /** After the number of entries: "available". */
  counted?: string;
  defaultHint: ReactNode;
  notice?: ReactNode;
  /** What the section adds; without it nothing can be added here. */
  add?: { label: string; dialog: (props: SectionDialogProps) => ReactNode };
}

/** Around lists that are not whole, as somebody says above them: an empty one then tells nothing. */
export const PartlyReadContext = createContext(false);

const ErrorContext = createContext<((error: string | null) => void) | undefined>(undefined);

/** Takes a row away. Why it failed stands above the list, since the row has no room for it. */
export const useRowRemoval = (failure?: string): Change =>
  useChange({ failure, done: 'Removed.', tell: useContext(ErrorContext) });

/** One kind of extension with all that stands around its list. Who shows it loads the list, and again after a change. */
export function ExtensionSection<Item>(props: ExtensionSectionProps<Item>) {
  const { look, title, items, scopeOf, keyOf, row, enabled, onToggle, counted, defaultHint, notice, add } = props;
  const { emptyHint, description, hideTitle, openDialogRef } = look;
  const [isAdding, setAdding] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isPartlyRead = useContext(PartlyReadContext);
  const ordered = useScopeOrderedItems(items, scopeOf);
  const hasSeveralScopes = new Set(items.map(scopeOf)).size > 1;
  const canAdd = add !== undefined;
  useEffect(() => {
    if (!openDialogRef || !canAdd) return;
    openDialogRef.current = () => setAdding(true);
    return () => {
      openDialogRef.current = null;
    };
  }, [openDialogRef, canAdd]);

  const isOn = (item: Item): boolean => enabled?.has(keyOf(item)) ?? true;
  const frameOf = (item: Item): RowFrame => ({
    scope: hasSeveralScopes ? scopeOf(item) : undefined,
    control: onToggle && { isOn: isOn(item), onChange: (next) => onToggle(keyOf(item), next) },
  });
  const count = onToggle
    ? `${items.filter(isOn).length}/${items.length}`
    : [items.length, counted].filter(Boolean).join(' ');

  const trigger = add && !(hideTitle && openDialogRef) && (
    <Button variant="secondary" size="sm" onClick={() => setAdding(true)}>
      <Plus size={13} aria-hidden="true" />
      {add.label}
    </Button>
  );
  const isEmpty = items.length === 0;
  return (
    <section aria-label={title} className="flex min-w-0 flex-col gap-3">
      {hideTitle ? (
        trigger && <div className="flex justify-end">{trigger}</div>
      ) : (
        <div className="flex min-h-7 items-center gap-3">
          <h2 className="min-w-0 flex-1 text-base font-semibold text-ink-800">{title}</h2>
          {!isEmpty && <span className="text-sm text-ink-500 tabular-nums">{count}</span>}
          {trigger}
        </div>
      )}
      {!isEmpty && description && <p className="text-sm text-pretty text-ink-500">{description}</p>}
      {error && <MessageBox tone="error">{error}</MessageBox>}
      {notice}
      {isEmpty ? (
        !isPartlyRead && <p className="text-pretty text-ink-500 [&_code]:text-sm">{emptyHint ?? defaultHint}</p>
      ) : (
        <ErrorContext value={setError}>
          <ul aria-label={title} className="divide-y divide-line rounded-lg border border-line">
            {withKeys(ordered, (item) => `${scopeOf(item)} ${keyOf(item)}`).map(([key, item]) => (
              <Fragment key={key}>{row(item, frameOf(item))}</Fragment>
            ))}
          </ul>
        </ErrorContext>
      )}
      {add?.dialog({ open: isAdding, onClose: () => setAdding(false) })}
    </section>
  );
}
