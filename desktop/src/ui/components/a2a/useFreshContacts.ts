import { useEffect } from 'react';
import { useConnectionsStore } from '../../store/useConnectionsStore';
import { useContactsStore } from '../../store/useContactsStore';

/** The agents of others come and go with the people who share them. */
export function useFreshContacts(): void {
  const connections = useConnectionsStore((state) => state.connections);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they say when to read again.
  useEffect(() => void useContactsStore.getState().loadContacts(), [connections]);
}
