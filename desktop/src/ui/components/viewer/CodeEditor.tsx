import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from '../shared/Button';
import { handFocusTo } from '../shared/focus-handover';
import { Spinner } from '../shared/Spinner';
import { keepLineBreaks } from './line-breaks';

export interface TextEdit {
  text: string;
  /** What the edit began with. */
  from: string;
  isLeftOver?: boolean;
  saving: boolean;
  change: (text: string) => void;
  save: (text: string) => void;
  cancel: () => void;
}

/** The button that begins an edit stands where the editor was. */
const handFocusToReader = handFocusTo(({ parent }) => [
  parent?.closest('[role="tabpanel"]')?.querySelector('footer button:not(:disabled)'),
]);

/** The whole text of a file in one field. */
export function CodeEditor({ title, edit }: { title: string; edit: TextEdit }) {
  const { text, from, isLeftOver, saving, change, save, cancel } = edit;
  const field = useRef<HTMLTextAreaElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only as it opens.
  useEffect(() => {
    // The caret would stand at the end, and the view with it.
    field.current?.setSelectionRange(0, 0);
    // One that opens by itself as the application starts takes no letters that are meant for the agent.
    if (!isLeftOver) field.current?.focus();
  }, []);
  const canSave = !saving && text !== from;
  const saveByKey = (event: KeyboardEvent) => {
    // This number is that of S on a Greek or Cyrillic keyboard too; with Alt the key writes a letter of its own.
    if (event.keyCode !== 83 || event.altKey || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    if (canSave) save(text);
  };
  return (
    <div ref={handFocusToReader} className="flex size-full flex-col">
      <textarea
        ref={field}
        aria-label={`Text of ${title}`}
        value={text}
        onChange={({ target }) => change(keepLineBreaks(text, target.value, from))}
        onKeyDown={saveByKey}
        disabled={saving}
        spellCheck={false}
        autoCapitalize="off"
        wrap="off"
        className="min-h-0 flex-1 resize-none bg-raised px-3 py-2 font-mono text-sm/[18px] text-ink-800 outline-none [tab-size:4] disabled:opacity-60"
      />
      <div className="flex flex-none items-center gap-2 border-t border-line px-3 py-2">
        <Button size="sm" disabled={!canSave} onClick={() => save(text)}>
          {saving && <Spinner size={12} />}
          {saving ? 'Saving...' : 'Save'}
        </Button>
        <Button size="sm" variant="ghost" disabled={saving} onClick={cancel}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
