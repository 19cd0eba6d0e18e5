/** Pictures of people from anywhere in the web. The page may read from the service alone, and so can't look at them first. */
import type { AttachmentPreview } from '../../shared/types';
import { readAtMost } from './bounded-read';

const MOST_BYTES = 10 * 1024 * 1024;
const LIMIT_MS = 20_000;
const MOST_REDIRECTS = 5;

/** Follows no address to where the connection isn't safe, and so to no device in the user's own network. */
export async function fetchPublicPicture(address: string, backendUrl: string): Promise<AttachmentPreview> {
  const signal = AbortSignal.timeout(LIMIT_MS);
  let url = new URL(address);
  for (let count = 0; count <= MOST_REDIRECTS; count += 1) {
    if (url.protocol !== 'https:' && url.origin !== new URL(backendUrl).origin)
      throw new Error('Unsafe picture address');
    const response = await fetch(url, { redirect: 'manual', signal });
    const location = response.headers.get('location');
    if (response.status >= 300 && response.status < 400 && location) {
      url = new URL(location, url);
      continue;
    }
    if (!response.ok) throw new Error(`Avatar fetch failed: ${response.status}`);
    const bytes = await readAtMost(response.body ?? [], MOST_BYTES, 'The picture is too large');
    return { dataBase64: bytes.toString('base64'), mimeType: response.headers.get('content-type') ?? '' };
  }
  throw new Error('The picture has moved too often');
}
