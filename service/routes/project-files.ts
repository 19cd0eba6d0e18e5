/** Reading and writing files of a project from the application's viewer. */
import { readFileSync, statSync } from 'node:fs';
import { extname } from 'node:path';
import { readBody, refuse } from '../answers';
import type { App, Service } from '../service';
import { projectFilesOf } from '../state/project-files';
import { UserFolder } from '../state/user-folder';
import { workspacesOf } from '../state/workspaces';

const TYPES: Record<string, string> = {
  '.md': 'text/markdown',
  '.html': 'text/html',
  '.csv': 'text/csv',
  '.json': 'application/json',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.svg': 'image/svg+xml',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.pdf': 'application/pdf',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  '.xlsx': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  '.pptx': 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
};

const isText = (bytes: Buffer): boolean => !bytes.includes(0) && Buffer.from(bytes.toString('utf8')).equals(bytes);

export function register(app: App, service: Service): void {
  const files = projectFilesOf(service);

  app.get('/api/viewer/file', (c) => {
    const path = c.req.query('path') ?? '';
    const place = new UserFolder(service, c.var.userId).find(path);
    const written = files.read(c.var.userId, path);
    const bytes =
      place && statSync(place).isFile() ? readFileSync(place) : written === undefined ? null : Buffer.from(written);
    if (!bytes) refuse(404, 'File not found');
    const encoding = isText(bytes) ? 'utf8' : 'base64';
    return c.json({
      content: bytes.toString(encoding),
      encoding,
      mimeType: TYPES[extname(path).toLowerCase()] ?? (encoding === 'utf8' ? 'text/plain' : 'application/octet-stream'),
      absolutePath: place ?? `/project/${path}`,
    });
  });

  app.put('/api/viewer/file', async (c) => {
    const path = c.req.query('path') ?? '';
    const { content } = await readBody(c);
    if (typeof content !== 'string') refuse(422, 'The content is missing.');
    if (files.read(c.var.userId, path) !== undefined) files.write(c.var.userId, path, content);
    else if (!new UserFolder(service, c.var.userId).write(path, content)) refuse(404, 'File not found');
    return c.json({ saved: true });
  });

  const own = (userId: string, workspaceId: string): void => {
    if (!workspacesOf(service).belongs(userId, workspaceId)) refuse(404, 'Workspace not found');
  };

  app.get('/api/workspace/:id/files', (c) => {
    own(c.var.userId, c.req.param('id'));
    return c.json({ files: files.list(c.req.query('path') ?? '') });
  });

  app.get('/api/workspace/:id/settings/file', (c) => {
    own(c.var.userId, c.req.param('id'));
    const content = files.read(c.var.userId, c.req.query('path') ?? '') ?? refuse(404, 'File not found');
    return c.json({ content });
  });
}
