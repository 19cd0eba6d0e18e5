import type { PermissionResult } from '../../../../shared/types';
import { ALLOW, DENY } from './answers';
import { DecisionActionBar } from './DecisionActionBar';

/** The two answers that fit every request, also one that brings no choices of its own. */
export const AllowOrDeny = ({ onSubmit }: { onSubmit: (result: PermissionResult) => void }) => (
  <DecisionActionBar
    isNumbered
    actions={[
      { label: 'Allow', tone: 'primary', onClick: () => onSubmit(ALLOW) },
      { label: 'Deny', onClick: () => onSubmit(DENY) },
    ]}
  />
);
