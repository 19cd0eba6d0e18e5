import type { ClientEvent } from '../../../shared/types';

export interface PromptInputProps {
  sendEvent: (event: ClientEvent) => void;
}

/** The composer under the transcript of an open session. */
export function PromptInput(_props: PromptInputProps) {
  return null;
}
