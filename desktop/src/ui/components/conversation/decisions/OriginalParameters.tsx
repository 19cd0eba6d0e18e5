import { type Fields, isPlainObject } from '../../../../shared/values';
import { Disclosure } from './Disclosure';
import { Parameters } from './Parameters';

interface OriginalParametersProps {
  input: Fields | undefined;
  /** Where the card doesn't name the tool elsewhere. */
  toolName?: string;
  /** Whether they are in sight from the start. */
  isOpen?: boolean;
}

/** What the agent wants to call the tool with. */
export const OriginalParameters = ({ input = {}, toolName, isOpen }: OriginalParametersProps) => (
  <Disclosure
    isOpen={isOpen}
    summary={
      <>
        Original parameters
        {toolName && <span className="ml-1 font-mono text-sm wrap-anywhere">{toolName}</span>}
      </>
    }
  >
    <Parameters value={isPlainObject(input.tool_input) ? input.tool_input : input} className="mt-2" />
  </Disclosure>
);
