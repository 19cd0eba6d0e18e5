/** Files of a project on any computer, as the service hands them through. */
import type { ServiceRecord } from '../../shared/bridge';
import { backendJson, pathSegment } from './backend-client';

const read = (workspaceId: string, place: string, path: string): Promise<ServiceRecord> =>
  backendJson(`/api/workspace/${pathSegment(workspaceId)}/${place}?path=${encodeURIComponent(path)}`, {
    fallback: ({ status }) => `Request failed (${status})`,
  });

export const listWorkspaceFiles = (workspaceId: string, folder: string) => read(workspaceId, 'files', folder);
export const readWorkspaceFile = (workspaceId: string, path: string) => read(workspaceId, 'settings/file', path);
