/** The agents and people of the user's address book. */
import { create } from 'zustand';
import { reportHandled } from '../../shared/report-handled';
import type { Contact } from '../../shared/types';
import { desktopBridge } from '../services/desktop-bridge';
import { userScope } from './user-scope';

interface ContactsState {
  contacts: Contact[];
  loading: boolean;
  selectedContactAddress: string | null;
  loadContacts: () => Promise<void>;
  selectContact: (address: string | null) => void;
}

export const useContactsStore = create<ContactsState>()((set) => {
  // The `true` replaces the whole state instead of merging into it, so the selected address of the
  // former user goes together with the contacts.
  const user = userScope(() => set(useContactsStore.getInitialState(), true));
  return {
    contacts: [],
    loading: false,
    selectedContactAddress: null,

    /** A failure leaves what is shown. */
    loadContacts: async () => {
      const bridge = desktopBridge();
      // Leaves before `loading` is set; without a bridge nothing would set it back.
      if (!bridge) return;
      const isCurrent = user.newest();
      set({ loading: true });
      try {
        const contacts = await bridge.contacts.list();
        // An overtaken answer leaves `loading` alone too, as the load that overtook it is still to
        // end it.
        if (isCurrent()) set({ contacts, loading: false });
      } catch (error) {
        reportHandled(error);
        console.error('[contacts] Failed to load:', error);
        // Only the flag is set back; the contacts from an earlier load stay in the list.
        if (isCurrent()) set({ loading: false });
      }
    },
    selectContact: (selectedContactAddress) => set({ selectedContactAddress }),
  };
});
