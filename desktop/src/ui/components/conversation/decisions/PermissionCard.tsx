import { ShieldQuestionMark } from 'lucide-react';
import type { ReactNode } from 'react';
import { AllowOrDeny } from './AllowOrDeny';
import { DecisionCard } from './DecisionCard';
import type { DecisionPanelProps } from './DecisionPanel';
import { OriginalParameters } from './OriginalParameters';
import { WantedTool } from './WantedTool';

interface PermissionCardProps extends DecisionPanelProps {
  summary: ReactNode;
  /** The summary already tells the whole call. */
  isCallTold: boolean;
}

/** A tool that may only run when the user says so. */
export const PermissionCard = ({ request, summary, isCallTold, onSubmit }: PermissionCardProps) => (
  <DecisionCard
    title="Permission Request"
    Icon={ShieldQuestionMark}
    subject={<WantedTool toolName={request.toolName} />}
    actions={<AllowOrDeny onSubmit={onSubmit} />}
  >
    {summary}
    <OriginalParameters input={request.input} isOpen={!isCallTold} />
  </DecisionCard>
);
