import { parseTaskApplyCall } from '../../../shared/task-apply-call';
import { isPlainObject, isText } from '../../../shared/values';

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
