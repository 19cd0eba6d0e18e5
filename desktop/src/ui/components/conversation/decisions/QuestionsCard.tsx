/*
 * Shows one or more questions and gathers the choices until they can be sent as one answer. Each
 * change goes into the state and into a draft named after the request, from which a card drawn
 * anew starts. A single question without multiple selection skips this and is sent by the first
 * click, unless the user picks their own words. Where no question has entries, Allow and Deny take
 * the place of the submit bar.
 */
import { MessageCircleQuestionMark } from 'lucide-react';
import { type MouseEvent, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import type { PermissionAnswer, PermissionResult } from '../../../../shared/types';
import { isPlainObject } from '../../../../shared/values';
import { keepDraft, keptDraft } from '../../../services/drafts';
import { type AnswerDraft, answerDraftName } from '../../../store/useAppStore';
import { AllowOrDeny } from './AllowOrDeny';
import { allow, cancel } from './answers';
import { DecisionActionBar } from './DecisionActionBar';
import { DecisionCard } from './DecisionCard';
import type { DecisionPanelProps } from './DecisionPanel';
import { DecisionQuestion } from './DecisionQuestion';
import { focusNextChoice } from './focus';
import { OriginalParameters } from './OriginalParameters';
import {
  buildAnswer,
  type Choice,
  chooseLabel,
  hasEntries,
  isAnswered,
  isOtherChosen,
  NO_CHOICE,
  OTHER,
  type PermissionQuestion,
} from './questions';

interface QuestionsCardProps extends DecisionPanelProps {
  questions: PermissionQuestion[];
  /** What is known of the call besides the questions. */
  summary: ReactNode;
  /** The words of the card already tell the whole call. */
  isCallTold: boolean;
}

/** Questions with their choices. A single one is answered by the first click. */
export function QuestionsCard({ request, questions, summary, isCallTold, ...props }: QuestionsCardProps) {
  const draftName = answerDraftName(request.toolUseId);
  // Read once and then left alone, because the draft is overwritten with each change, while isKept
  // needs the choices as they were at the start.
  const [kept] = useState(() => keptDraft<AnswerDraft>(draftName)?.choices ?? []);
  const [choices, setChoices] = useState<Choice[]>(() => questions.map((_, index) => kept[index] ?? NO_CHOICE));
  const input = request.input ?? {};
  const choiceOf = (index: number) => choices[index] ?? NO_CHOICE;
  const change = (index: number, choice: Choice) => {
    // Makes a copy, so the array in the state stays untouched. The index must lie within the
    // questions.
    const next = choices.with(index, choice);
    setChoices(next);
    keepDraft(draftName, { choices: next } satisfies AnswerDraft);
  };
  const onSubmit = (result: PermissionResult) => {
    const sent = result.updatedInput?.answers?.flatMap(({ message = [] }) => message) ?? [];
    // Adds the messages of the answer to the draft, before the answer is handed on. Without a
    // draft, as after a single click that answers at once, none is created.
    if (keptDraft(draftName)) keepDraft(draftName, { choices, sent } satisfies AnswerDraft);
    props.onSubmit(result);
  };

  const answersAtOnce = questions.length === 1 && !questions[0]?.multiSelect;
  const isComplete = questions.every((question, index) => isAnswered(question, choiceOf(index)));
  const submit = () => {
    // Checked here too, since Enter in a text field calls this without passing the disabled
    // button.
    if (isComplete) onSubmit(allow(...questions.map((question, index) => buildAnswer(question, choiceOf(index)))));
  };

  const choose = (index: number, label: string, { currentTarget, detail }: MouseEvent<HTMLButtonElement>) => {
    const question = questions[index]!;
    const isOwnWords = question.allowOther && label === OTHER;
    // Own words can't be sent yet, as the text is still to be typed; they go on to the change
    // below.
    if (answersAtOnce && !isOwnWords) {
      // A question without a header is answered without one.
      onSubmit(allow({ header: question.header, label } as PermissionAnswer));
      return;
    }
    // Drawn at once, so that the focus moves on from a page that already shows the new choice.
    flushSync(() => change(index, chooseLabel(question, choiceOf(index), label)));
    // Browsers report a detail of 0 for a click made by the keyboard and at least 1 for one made
    // by a mouse.
    const isByKey = detail === 0;
    // The focus stays where more may be selected, and where the text field is about to take it.
    if (isByKey && !question.multiSelect && !isOwnWords) focusNextChoice(currentTarget);
  };

  const renderDecisionQuestion = (question: PermissionQuestion, index: number) => (
    <DecisionQuestion
      key={index}
      question={question}
      input={input}
      choice={choiceOf(index)}
      isKept={choiceOf(index) === kept[index]}
      isFirst={index === 0}
      answersAtOnce={answersAtOnce}
      onChoose={(label, event) => choose(index, label, event)}
      onType={(otherText) => change(index, { ...choiceOf(index), otherText })}
      onEnter={submit}
    />
  );

  // A single question that is answered at once gets the bar only after own words are chosen; until
  // then there is no bar at all.
  const needsSubmit = !answersAtOnce || questions.some((question, index) => isOtherChosen(question, choiceOf(index)));
  const actions = questions.some(hasEntries) ? (
    needsSubmit && (
      <DecisionActionBar
        actions={[
          { label: 'Submit answers', tone: 'primary', disabled: !isComplete, onClick: submit },
          { label: 'Cancel', onClick: () => onSubmit(cancel()) },
        ]}
      />
    )
  ) : (
    <AllowOrDeny onSubmit={onSubmit} />
  );

  // The parameters appear only if the call holds more than its questions: { questions } alone
  // shows none, { questions, path } shows them all. Without a tool_input the list is empty and
  // nothing appears.
  const call = isPlainObject(input.tool_input) ? Object.keys(input.tool_input) : [];
  return (
    <DecisionCard
      title={questions[0]?.header || request.toolName || 'Question from Kavu'}
      Icon={MessageCircleQuestionMark}
      actions={actions}
    >
      {summary}
      {questions.map(renderDecisionQuestion)}
      {call.some((name) => name !== 'questions') && (
        <OriginalParameters input={input} toolName={request.toolName} isOpen={!isCallTold} />
      )}
    </DecisionCard>
  );
}
