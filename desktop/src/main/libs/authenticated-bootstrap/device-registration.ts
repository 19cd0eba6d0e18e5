import { getToken } from '../auth';
import { backendFetch, deviceHeaders } from '../backend-client';

/** Puts this computer on the list of the user's devices. Does nothing when nobody is signed in. */
export async function registerCurrentDesktopDevice(accessToken?: string): Promise<void> {
  const token = accessToken ?? (await getToken());
  if (!token) return;
  const { 'X-Kavu-Device-Model': _, ...headers } = deviceHeaders();
  const response = await backendFetch('/api/user/devices/register', {
    method: 'POST',
    headers,
    authorization: { Authorization: `Bearer ${token}` },
  });
  await response.body?.cancel();
  if (!response.ok) throw new Error(`Device registration failed (${response.status})`);
}
