/** The contacts page shows one person or one agent. */

import { useA2AStore } from '../../store/useA2AStore';
import { useAppStore } from '../../store/useAppStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';
import { clearComposeTarget } from '../a2a/compose-target';

/** A message that was begun to somebody else waits as a draft. */
function leaveMessage(): void {
  if (useA2AStore.getState().composeTarget) clearComposeTarget();
}

/** Nobody leads to where new contacts are asked. */
export function choosePerson(username: string | null): void {
  leaveMessage();
  useContactsStore.getState().selectContact(null);
  useConnectionsStore.getState().selectUser(username);
}

/** Shows somebody whom the user has just got to know, unless another person's page is open or being asked for. */
export function meetPerson(username: string): void {
  const isAlone =
    !useConnectionsStore.getState().selectedUsername && !useContactsStore.getState().selectedContactAddress;
  const fields = document.querySelectorAll<HTMLInputElement>('section[aria-label="New contact"] :is(input, textarea)');
  const isAsking = [...fields].some(({ value }) => value);
  if (isAlone && !isAsking && !useA2AStore.getState().composeTarget) choosePerson(username);
}

export function chooseAgent(address: string): void {
  leaveMessage();
  useConnectionsStore.getState().selectUser(null);
  useContactsStore.getState().selectContact(address);
}

export const openContacts = (): void => useAppStore.getState().setActiveTab('contacts');
