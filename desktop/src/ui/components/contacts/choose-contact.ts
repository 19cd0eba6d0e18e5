/** The contacts page shows one person or one agent. */
import { useAppStore } from '../../store/useAppStore';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';

/** Nobody leads to where new contacts are asked. */
export function choosePerson(username: string | null): void {
  useContactsStore.getState().selectContact(null);
  useConnectionsStore.getState().selectUser(username);
}

export function chooseAgent(address: string): void {
  useConnectionsStore.getState().selectUser(null);
  useContactsStore.getState().selectContact(address);
}

export const openContacts = (): void => useAppStore.getState().setActiveTab('contacts');
