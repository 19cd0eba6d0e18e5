/*
 * Shows the path and the diff of a proposed file edit and turns the user's choice into an answer.
 * Options of the question become numbered buttons; without them, Allow and Deny stand along the
 * lower edge. Path and diff arrive already checked by the decision panel, which passes an empty
 * diff where it got no text.
 */
import { FilePenLine } from 'lucide-react';
import { showHiddenCharacters } from '../../../lib/hidden-characters';
import { DiffView } from '../DiffView';
import { AllowOrDeny } from './AllowOrDeny';
import { allow, deny } from './answers';
import { ChoiceButton } from './ChoiceButton';
import { DecisionCard } from './DecisionCard';
import type { DecisionPanelProps } from './DecisionPanel';
import { DecisionText } from './DecisionText';
import type { PermissionQuestion } from './questions';
import { stripEditFilePreamble, unwrapCodeFences } from './texts';

interface FileEditCardProps extends DecisionPanelProps {
  path: string;
  unifiedDiff: string;
  question?: PermissionQuestion;
}

/** The change of one file, before it is made. */
export function FileEditCard({ request, question, onSubmit, ...edit }: FileEditCardProps) {
  // Both are converted once, before drawing, so the subject line and the diff show the same path.
  // The cast restores the pair, which map widens to a plain array.
  const [path, unifiedDiff] = [edit.path, edit.unifiedDiff].map(showHiddenCharacters) as [string, string];
  const { header, options = [] } = question ?? {};
  const answer = (label: string) => {
    // Only a missing header is replaced here, whereas the title also replaces an empty one.
    const given = { header: header ?? 'Action', label };
    // The label alone decides: "Deny this edit" is sent as a refusal with a message, "Allow once"
    // as a permission. Case doesn't matter.
    const isRefusal = label.toLowerCase().includes('deny');
    onSubmit(isRefusal ? deny({ ...given, message: 'User denied the file edit' }) : allow(given));
  };
  return (
    <DecisionCard
      title={header || request.toolName || 'Question from Kavu'}
      Icon={FilePenLine}
      subject={<p className="font-mono text-sm wrap-anywhere text-ink-600">{path}</p>}
      actions={options.length === 0 && <AllowOrDeny onSubmit={onSubmit} />}
    >
      <DiffView path={path} unifiedDiff={unifiedDiff} />
      <DecisionText pieces={unwrapCodeFences(stripEditFilePreamble(question?.question ?? ''))} />
      {options.length > 0 && (
        <div data-choices className="-mx-2 -mb-1 flex flex-col gap-0.5">
          {options.map(({ label, description }, index) => (
            <ChoiceButton
              key={`${index} ${label}`}
              number={index + 1}
              text={description || label}
              onClick={() => answer(label)}
            />
          ))}
        </div>
      )}
    </DecisionCard>
  );
}
