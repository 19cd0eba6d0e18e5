/** The questions of a request, and the answers that the user's choices make. */
import type { PermissionAnswer, PermissionRequest } from '../../../../shared/types';
import { isPlainObject, isText } from '../../../../shared/values';

export interface PermissionOption {
  /** What is sent. */
  label: string;
  description?: string;
}

export interface PermissionQuestion {
  header?: string;
  question?: string;
  content?: string;
  options: PermissionOption[];
  multiSelect: boolean;
  allowOther: boolean;
  displayMode: 'description_only' | 'both' | 'label_only';
}

/** What the user has chosen and typed for one question. */
export interface Choice {
  labels: string[];
  otherText: string;
}

export const NO_CHOICE: Choice = { labels: [], otherText: '' };

/** The label of the answer in the user's own words, where a question allows one. */
export const OTHER = 'Other';

const textOf = (value: unknown): string | undefined => (isText(value) ? value : undefined);

function readOption(value: unknown): PermissionOption[] {
  if (!isPlainObject(value) || !isText(value.label)) return [];
  return [{ label: value.label, description: textOf(value.description) }];
}

function readQuestion(value: unknown): PermissionQuestion[] {
  if (!isPlainObject(value)) return [];
  const { displayMode, options } = value;
  return [
    {
      header: textOf(value.header),
      question: textOf(value.question),
      content: textOf(value.content),
      options: Array.isArray(options) ? options.flatMap(readOption) : [],
      multiSelect: value.multiSelect === true,
      allowOther: value.allowOther === true,
      displayMode: displayMode === 'both' || displayMode === 'label_only' ? displayMode : 'description_only',
    },
  ];
}

export function readQuestions({ questions, input }: Pick<PermissionRequest, 'questions' | 'input'>) {
  const list = questions ?? input?.questions;
  return Array.isArray(list) ? list.flatMap(readQuestion) : [];
}

export const hasEntries = ({ options, allowOther }: PermissionQuestion): boolean => options.length > 0 || allowOther;

export const isOtherChosen = ({ allowOther }: PermissionQuestion, { labels }: Choice): boolean =>
  allowOther && labels.includes(OTHER);

/** A question that offers nothing to choose needs no answer. */
export function isAnswered(question: PermissionQuestion, choice: Choice): boolean {
  if (!hasEntries(question)) return true;
  return choice.labels.length > 0 && (!isOtherChosen(question, choice) || choice.otherText.trim() !== '');
}

export function chooseLabel({ multiSelect }: PermissionQuestion, choice: Choice, label: string): Choice {
  const { labels } = choice;
  if (!multiSelect) return { ...choice, labels: [label] };
  const isChosen = labels.includes(label);
  return { ...choice, labels: isChosen ? labels.filter((chosen) => chosen !== label) : [...labels, label] };
}

export function buildAnswer(question: PermissionQuestion, choice: Choice): PermissionAnswer {
  const { labels } = choice;
  const message = isOtherChosen(question, choice) ? choice.otherText.trim() : '';
  return {
    header: question.header ?? 'Action',
    ...(labels.length > 0 && (question.multiSelect ? { labels } : { label: labels[0] })),
    ...(message && { message }),
  };
}
