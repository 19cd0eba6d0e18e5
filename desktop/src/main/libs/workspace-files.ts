/** Files of a project on any computer, as the service hands them through. */
import type { ServiceRecord } from '../../shared/bridge';
import { isText } from '../../shared/values';
import { backendJson, pathSegment } from './backend-client';
import { textOrDigest } from './files';

/**
 * `place` goes into the address as it is, because 'settings/file' must keep its slash; the id and
 * the path are encoded.
 */
const read = (workspaceId: string, place: string, path: string): Promise<ServiceRecord> =>
  backendJson(`/api/workspace/${pathSegment(workspaceId)}/${place}?path=${encodeURIComponent(path)}`, {
    fallback: ({ status }) => `Request failed (${status})`,
  });

export const listWorkspaceFiles = (workspaceId: string, folder: string) => read(workspaceId, 'files', folder);

export async function readWorkspaceFile(workspaceId: string, path: string): Promise<ServiceRecord> {
  const file = await read(workspaceId, 'settings/file', path);
  // Only text content is replaced; an answer without it is returned unchanged.
  return isText(file.content) ? { ...file, content: textOrDigest(file.content) } : file;
}
