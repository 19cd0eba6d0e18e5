/*
 * Shows above the editor why an edit ran into a problem and whether the file was changed by
 * somebody else meanwhile. The second is worked out on each render from the text the edit began
 * with, the text it has now and the file's present content. It only informs: nothing here blocks
 * saving.
 */
import { useState } from 'react';
import { Button } from '../shared/Button';
import type { TextEdit } from '../viewer/CodeEditor';
import { NumberedText } from '../viewer/NumberedText';

interface EditNotesProps {
  edit: TextEdit | undefined;
  /** What the file holds now. */
  content: string | undefined;
  problem: string | undefined;
}

/** What the user has to know about an edit, above its text. */
export function EditNotes({ edit, content, problem }: EditNotesProps) {
  const [isShown, setShown] = useState(false);
  // Begun from 'a' and now 'b', a file holding 'c' gives the warning. With 'a' nothing has
  // changed, and with 'b' saving would replace nothing. Content that is undefined is unknown and
  // gives no warning.
  const isOverwriting = edit && content !== undefined && content !== edit.from && content !== edit.text;
  return (
    <>
      {problem && (
        <p role="alert" className="flex-none px-3 py-1.5 text-sm [overflow-wrap:anywhere] text-error">
          {problem}
        </p>
      )}
      {isOverwriting && (
        <div className="flex flex-none flex-col items-start gap-1 px-3 py-1.5 text-sm">
          <p role="status" className="text-warning">
            The file has changed since you began. Saving replaces that change.
          </p>
          <Button variant="link" size="none" aria-expanded={isShown} onClick={() => setShown(!isShown)}>
            {isShown ? 'Hide the changed file' : 'Show the changed file'}
          </Button>
          {isShown && (
            <div className="h-44 w-full overflow-hidden rounded-md border border-line">
              <NumberedText text={content} label="The changed file" language="plaintext" />
            </div>
          )}
        </div>
      )}
    </>
  );
}
