/** In tests, who is signed in and where the service is, in place of the modules `auth` and `config`. */
import type { LocalService } from '../../../../service';
import type { AccountTokens } from '../../../../service/control';

export const signIn = { url: '', user: null as AccountTokens | null };

const authorize = async () => {
  if (!signIn.user) throw new Error('Authentication required. Please sign in.');
  return { Authorization: `Bearer ${signIn.user.accessToken}` };
};
const userId = async () => signIn.user?.userId ?? null;

export const auth = {
  ensureValidToken: authorize,
  getAuthHeader: authorize,
  refreshSessionAfterUnauthorized: async () => null,
  currentUserId: userId,
  getSafeUserId: userId,
};

export const config = {
  get BACKEND_URL() {
    return signIn.url;
  },
};

/** Signs somebody new in at the service. */
export function signInAnew({ url, control }: LocalService): AccountTokens {
  const user = control.createAccount();
  Object.assign(signIn, { url, user });
  return user;
}

/** Asks the service as the signed-in user, beside the application. */
export async function ask(method: string, path: string, body?: object): Promise<Record<string, unknown>> {
  const reply = await fetch(signIn.url + path, {
    method,
    headers: await authorize(),
    body: body && JSON.stringify(body),
  });
  if (!reply.ok) throw new Error(await reply.text());
  return reply.json();
}
