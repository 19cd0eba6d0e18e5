/*
 * Draws the strip of opened files and pages, where each tab can be selected or closed. The tabs
 * and the active id come in as props, whereas the mark for unsaved text is read from the panel
 * store by tab id. Clicks go straight to that store, and the new state returns through the props.
 * A tab that becomes active scrolls itself into view.
 */
import { File, Link, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { type AdHocFileTab, usePanelStore } from '../../store/usePanelStore';
import { handFocusToNeighbour } from '../shared/focus-handover';
import { mergeClassNames } from '../shared/mergeClassNames';
import { Spinner } from '../shared/Spinner';

/** The files and pages that the user has opened. */
export const AdHocTabStrip = ({ tabs, activeId }: { tabs: AdHocFileTab[]; activeId: string | null }) => (
  <ul aria-label="Open files" className="flex flex-none gap-0.5 overflow-x-auto px-2 py-1.5 [scrollbar-width:none]">
    {tabs.map((tab) => (
      <Tab key={tab.id} tab={tab} isActive={tab.id === activeId} />
    ))}
  </ul>
);

function Tab({ tab, isActive }: { tab: AdHocFileTab; isActive: boolean }) {
  const { id, title, path, type, loading, error } = tab;
  // Compares the text with the one the edit started from, so typing a change and taking it back
  // removes the mark. A tab without an edit has none.
  const isEdited = usePanelStore(({ fileEdits }) => fileEdits[id] && fileEdits[id].text !== fileEdits[id].from);
  // Read without subscribing, as only the actions are taken; the selector above is what redraws
  // the tab.
  const { setAdHocActiveTab, closeAdHocTab } = usePanelStore.getState();
  const name = useRef<HTMLButtonElement>(null);
  // Runs after mounting and whenever the tab becomes active or stops being so. "nearest" scrolls
  // no further than needed, so a tab that is already in full view does not move.
  useEffect(() => {
    if (isActive) name.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isActive]);
  const Icon = type === 'url' ? Link : File;
  // Selecting and closing are two buttons side by side, since a button may not contain another.
  // The close button is merely transparent until the tab is hovered or holds focus, so it can
  // still be reached with the keyboard.
  return (
    <li
      ref={handFocusToNeighbour}
      title={path}
      className={mergeClassNames(
        'group flex h-7 flex-none items-center rounded-md text-sm',
        isActive ? 'bg-surface-tertiary text-ink-900' : 'text-ink-500 hover:bg-surface-secondary hover:text-ink-700',
      )}
    >
      <button
        ref={name}
        type="button"
        aria-current={isActive ? 'true' : undefined}
        onClick={() => setAdHocActiveTab(id)}
        className="flex h-full items-center gap-1.5 rounded-md pl-2 -outline-offset-2"
      >
        <Icon size={13} className="shrink-0" aria-hidden="true" />
        <span className="max-w-45 truncate">{title}</span>
        {isEdited && <span role="img" aria-label="Not saved" className="size-1.5 rounded-full bg-accent" />}
        {loading && <Spinner size={11} />}
        {error && (
          <span title={error} className="font-semibold text-error">
            !
          </span>
        )}
      </button>
      <button
        type="button"
        title="Close tab"
        aria-label={`Close ${title}`}
        onClick={() => closeAdHocTab(id)}
        className="mx-0.5 flex size-6 items-center justify-center rounded-xs opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 hover:bg-ink-900/8"
      >
        <X size={12} aria-hidden="true" />
      </button>
    </li>
  );
}
