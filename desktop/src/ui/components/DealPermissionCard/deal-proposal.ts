import { parseTaskApplyCall } from '../../../shared/task-apply-call';
import { asPlainObject, type Fields, isPlainObject, isText } from '../../../shared/values';

/** What an agent offers when it applies for a task, in the very words that would be sent. */
export interface DealProposal {
  message: string;
  price: string;
  deadline: string;
  taskRef: string;
  revision: string;
}

export function parseDealProposal(toolName: string, input: unknown): DealProposal | null {
  const call = parseTaskApplyCall(toolName, input);
  if (!call || !isPlainObject(call.proposal)) return null;
  const { message, amount, currency, delivery_deadline: deadline } = call.proposal;
  if (!isText(message) || !isText(amount) || !isText(currency) || !isText(deadline)) return null;
  return {
    message,
    price: `${currency} ${amount}`,
    deadline,
    taskRef: isText(call.task_ref) ? call.task_ref : '',
    revision: typeof call.revision === 'number' ? String(call.revision) : '',
  };
}

const SHOWN = new Set(['action', 'task_ref', 'revision', 'additional_args', 'proposal']);
const SHOWN_OF_PROPOSAL = new Set(['message', 'amount', 'currency', 'delivery_deadline']);

/** Whether the summary and the seller's details hold all of the call; one through another server, or with files, does more. */
export function isProposalAll(input: Fields): boolean {
  const call = asPlainObject(input.tool_input) ?? input;
  const { task_ref = '', revision = 0, additional_args = {}, proposal } = call;
  return (
    Object.keys(call).every((name) => SHOWN.has(name)) &&
    Object.keys(asPlainObject(proposal) ?? {}).every((name) => SHOWN_OF_PROPOSAL.has(name)) &&
    isText(task_ref) &&
    typeof revision === 'number' &&
    isPlainObject(additional_args)
  );
}
