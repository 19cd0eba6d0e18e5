/*
 * Draws one question with its words, its choices as numbered buttons, and a text field once the
 * user's own words are chosen. It keeps no state: the choice comes from QuestionsCard, and clicks,
 * typing and Enter go back there through the callbacks.
 */
import { type MouseEvent, useId } from 'react';
import type { Fields } from '../../../../shared/values';
import { isSubmitEnterKey } from '../../../lib/keys';
import { Input } from '../../shared/Input';
import { ChoiceButton } from './ChoiceButton';
import { DecisionText } from './DecisionText';
import { type Choice, isOtherChosen, OTHER, type PermissionOption, type PermissionQuestion } from './questions';
import { describeMcpCallQuestion, unwrapCodeFences } from './texts';

interface DecisionQuestionProps {
  question: PermissionQuestion;
  input: Fields;
  choice: Choice;
  /** It was made before the card was drawn, so nobody waits for its field to take the keys. */
  isKept: boolean;
  /** The card's title tells the header already. */
  isFirst: boolean;
  /** A click on a choice is the answer. */
  answersAtOnce: boolean;
  onChoose: (label: string, event: MouseEvent<HTMLButtonElement>) => void;
  onType: (otherText: string) => void;
  onEnter: () => void;
}

/**
 * Stands in where a question allows an answer in own words but lists no option for it.
 */
const OWN_WORDS: PermissionOption = { label: OTHER, description: 'Provide a custom response' };

/** In the given order, with the answer in the user's own words last. */
function entriesOf({ options, allowOther }: PermissionQuestion): PermissionOption[] {
  const other = options.find(({ label }) => label === OTHER) ?? (allowOther ? OWN_WORDS : undefined);
  const ordinary = options.filter(({ label }) => label !== OTHER);
  return other ? [...ordinary, other] : ordinary;
}

export function DecisionQuestion(props: DecisionQuestionProps) {
  const { question, input, choice, isKept, isFirst, answersAtOnce, onChoose, onType, onEnter } = props;
  const { header, content, displayMode, multiSelect, allowOther } = question;
  const wordsId = useId();
  const text = question.question ?? '';
  const described = describeMcpCallQuestion(input, text);
  // Code is unwrapped only where the text was left as it came. A text rewritten for an MCP call
  // becomes one piece that isn't code.
  const pieces = described === text ? unwrapCodeFences(text) : [{ text: described, isCode: false }];
  return (
    <fieldset aria-labelledby={wordsId} className="flex min-w-0 flex-col gap-2">
      {!text && !content && <legend className="sr-only">{header}</legend>}
      {!isFirst && <hr className="mb-1 border-line" />}
      <div id={wordsId} className="contents">
        {!isFirst && header && <p className="font-medium wrap-anywhere text-ink-900">{header}</p>}
        {content && (
          <div className="flex flex-col gap-2 pl-3">
            <DecisionText pieces={unwrapCodeFences(content)} isMarkdown />
          </div>
        )}
        <DecisionText pieces={pieces} />
      </div>
      <div data-choices className="-mx-2 flex flex-col gap-0.5">
        {entriesOf(question).map(({ label, description }, index) => {
          // Two lines need a description. With label "Yes" and description "Run it", the mode
          // "both" shows both, "label_only" shows "Yes", and any other mode shows "Run it".
          // Without a description the label stands alone.
          const showsBoth = displayMode === 'both' && Boolean(description);
          // The same label is an ordinary choice where own words aren't allowed. The difference
          // matters for isChosen: when a click answers at once, ordinary choices get undefined and
          // so no pressed state, while own words keep theirs because they open the field.
          const isOwnWords = allowOther && label === OTHER;
          return (
            <ChoiceButton
              key={`${index} ${label}`}
              number={index + 1}
              text={showsBoth || displayMode === 'label_only' ? label : description || label}
              detail={showsBoth ? description : undefined}
              isChosen={answersAtOnce && !isOwnWords ? undefined : choice.labels.includes(label)}
              onClick={(event) => onChoose(label, event)}
            />
          );
        })}
      </div>
      {isOtherChosen(question, choice) && (
        <Input
          autoFocus={!isKept}
          aria-label={header || text || OTHER}
          placeholder="Type your answer..."
          value={choice.otherText}
          onChange={(event) => onType(event.target.value)}
          onKeyDown={(event) => {
            // A held key repeats. Enter may have just chosen this entry and moved the focus here,
            // and its repeats must not submit.
            if (isSubmitEnterKey(event) && !event.repeat) onEnter();
          }}
          className="text-reading"
        />
      )}
      {multiSelect && <p className="text-base text-ink-500">Multiple selections allowed.</p>}
    </fieldset>
  );
}
