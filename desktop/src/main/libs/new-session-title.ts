import { sessionTitle } from '../../shared/session-title';

const NEW_SESSION = 'New Session';

/** The title of a new session. */
export const generateSessionTitle = async (prompt?: string | null): Promise<string> =>
  sessionTitle(prompt ?? '') || NEW_SESSION;
