/** How an agent's application for a marketplace task is told from its other tool calls. */
import { asPlainObject, type Fields } from './values';

const TASK_TOOL = 'KavuTask';

/** The arguments of an "apply" call, made directly or through the tool that forwards to others. */
export function parseTaskApplyCall(toolName: string, input: unknown): Fields | null {
  const request = asPlainObject(input);
  const call = asPlainObject(request?.tool_input) ?? request;
  let args: Fields | null = null;
  if (toolName === TASK_TOOL) args = call;
  else if (toolName === 'MCP' && call?.tool === TASK_TOOL) args = asPlainObject(call.args);
  return args?.action === 'apply' ? args : null;
}

/** The private seller details that go with the application. */
export const taskApplyAdditionalArgs = (toolName: string, input: unknown): Fields | null =>
  asPlainObject(parseTaskApplyCall(toolName, input)?.additional_args);
