/**
 * Answers are made from nothing but what the card offers. The request's own input is never sent back: the agent wrote
 * part of it, and an answer among its arguments would speak for the user.
 */
import type { PermissionAnswer, PermissionResult } from '../../../../shared/types';

export const allow = (...answers: PermissionAnswer[]): PermissionResult => ({
  behavior: 'allow',
  updatedInput: { answers },
});

export const deny = (answer: PermissionAnswer): PermissionResult => ({
  behavior: 'deny',
  updatedInput: { answers: [answer] },
});

export const cancel = (): PermissionResult => ({ behavior: 'deny', updatedInput: { cancel: true } });

export const ALLOW = allow({ header: 'Action', label: 'Allow' });
export const DENY = deny({ header: 'Action', label: 'Deny', message: 'User denied the request' });
