/** The copy of the conversation list that the back end keeps for its user, so that there is one while offline. */
import { type A2AConversation, parseA2AConversation } from '../../../shared/a2a-records';
import { listOf } from '../../../shared/read-fields';
import { reportHandled } from '../../../shared/report-handled';
import type { A2AListSnapshot } from '../../../shared/types';
import { isPlainObject } from '../../../shared/values';
import { desktopBridge } from '../../services/desktop-bridge';
import { useAuthStore } from '../useAuthStore';

interface ListSnapshot extends A2AListSnapshot {
  conversations: A2AConversation[];
}

const readConversations = listOf((entry) => (isPlainObject(entry) ? parseA2AConversation(entry) : null));

/**
 * Gives undefined only when there is no snapshot at all. One with missing or malformed fields
 * still counts as a list, with no conversations or a count of 0 in their place.
 */
export function normalizeListSnapshot(snapshot: Partial<A2AListSnapshot> | null | undefined): ListSnapshot | undefined {
  if (!snapshot) return undefined;
  const { conversations, pendingCount } = snapshot;
  return {
    conversations: readConversations(conversations) ?? [],
    pendingCount: typeof pendingCount === 'number' ? pendingCount : 0,
  };
}

export async function readListCache(): Promise<ListSnapshot | undefined> {
  try {
    // Without a bridge the optional chain ends in undefined, so a missing bridge, a missing copy
    // and a failed read look alike to the caller.
    return normalizeListSnapshot(await desktopBridge()?.a2a?.getListCache());
  } catch (error) {
    reportHandled(error);
    return undefined;
  }
}

const AT_ONCE = 100;

export async function writeListCache({ conversations, pendingCount }: A2AListSnapshot): Promise<void> {
  try {
    // Taken before the first pause, so that the list stays labelled with the user it was written
    // for, even if another one signs in meanwhile.
    const userId = useAuthStore.getState().user?.id;
    const read: A2AConversation[] = [];
    for (let from = 0; from < conversations.length; from += AT_ONCE) {
      // The page goes on drawing meanwhile.
      if (from > 0) await new Promise((resolve) => setTimeout(resolve));
      // 250 conversations are read as 0–99, 100–199 and 200–249, with a pause before the second
      // and the third slice.
      read.push(...(readConversations(conversations.slice(from, from + AT_ONCE)) ?? []));
    }
    await desktopBridge()?.a2a?.setListCache({ conversations: read, pendingCount, userId });
  } catch (error) {
    reportHandled(error);
  }
}
