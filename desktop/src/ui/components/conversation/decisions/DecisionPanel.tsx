import type { PermissionRequest, PermissionResult } from '../../../../shared/types';

export interface DecisionPanelProps {
  request: PermissionRequest;
  /** The answer; the card stays until the request is gone from the store. */
  onSubmit: (result: PermissionResult) => void;
}

/** One request of a waiting agent, with the ways to answer it. */
export function DecisionPanel({ request }: DecisionPanelProps) {
  return <section aria-label={request.toolName} />;
}
