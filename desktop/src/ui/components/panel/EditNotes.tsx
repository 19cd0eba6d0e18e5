import type { TextEdit } from '../viewer/CodeEditor';

interface EditNotesProps {
  edit: TextEdit | undefined;
  /** What the file holds now. */
  content: string | undefined;
  problem: string | undefined;
}

/** What the user has to know about an edit, above its text. */
export function EditNotes({ edit, content, problem }: EditNotesProps) {
  const isOverwriting = edit && content !== undefined && content !== edit.from && content !== edit.text;
  return (
    <>
      {problem && (
        <p role="alert" className="flex-none px-3 py-1.5 text-sm [overflow-wrap:anywhere] text-error">
          {problem}
        </p>
      )}
      {isOverwriting && (
        <p role="status" className="flex-none px-3 py-1.5 text-sm text-warning">
          The file has changed since you began. Saving replaces that change.
        </p>
      )}
    </>
  );
}
