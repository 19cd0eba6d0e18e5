/** Reading and writing files of a project from the application's viewer. */
import { extname } from 'node:path';
import type { Context } from 'hono';
import { readBody, refuse } from '../answers';
import type { App, Env, Service } from '../service';
import { type Folder, foldersOf, fromFolder } from '../state/folders';
import { threadsOf } from '../state/threads';
import { workspacesOf } from '../state/workspaces';

/**
 * Keys are lower-case extensions with their dot; the lookup lowers the name's extension, so
 * "Photo.PNG" finds ".png". Files without an entry are described by their bytes instead.
 */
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

/**
 * Bytes count as text if they have no zero byte and come through UTF-8 unchanged. A lone byte 0xFF
 * is decoded to the replacement character, which is written back as three bytes, so it fails the
 * comparison. An empty file is text.
 */
const isText = (bytes: Buffer): boolean => !bytes.includes(0) && Buffer.from(bytes.toString('utf8')).equals(bytes);

export function register(app: App, service: Service): void {
  // Each route here gets its folder through this check, so no folder is opened for a user to whom
  // the workspace doesn't belong.
  const open = (userId: string, workspaceId: string): Promise<Folder> =>
    workspacesOf(service).belongs(userId, workspaceId)
      ? foldersOf(service).open(userId, workspaceId)
      : refuse(404, 'Workspace not found');

  /** Without a project of its own the file belongs to that of the conversation. */
  const openForViewer = (c: Context<Env>): Promise<Folder> => {
    const { workspace, thread_id = '' } = c.req.query();
    const thread = threadsOf(service).get(thread_id);
    // A thread of another user is treated like none at all, so its workspace never becomes the
    // fallback.
    const current = thread?.userId === c.var.userId ? thread.workspaceId : undefined;
    return open(c.var.userId, workspace || current || refuse(404, 'File not found'));
  };

  app.get('/api/viewer/file', async (c) => {
    const path = c.req.query('path') ?? '';
    const { bytes, place } = await fromFolder(openForViewer(c).then((folder) => folder.read(path)));
    // The bytes decide on the encoding, not the extension: an SVG is sent as readable text
    // although its type is an image.
    const encoding = isText(bytes) ? 'utf8' : 'base64';
    return c.json({
      content: bytes.toString(encoding),
      encoding,
      mimeType: TYPES[extname(path).toLowerCase()] ?? (encoding === 'utf8' ? 'text/plain' : 'application/octet-stream'),
      absolutePath: place,
    });
  });

  app.put('/api/viewer/file', async (c) => {
    const { content } = await readBody(c);
    // Only the type is checked, because an empty string is valid content and empties the file.
    if (typeof content !== 'string') refuse(422, 'The content is missing.');
    await fromFolder(openForViewer(c).then((folder) => folder.write(c.req.query('path') ?? '', content)));
    return c.json({ saved: true });
  });

  app.get('/api/workspace/:id/files', async (c) => {
    const folder = open(c.var.userId, c.req.param('id'));
    // list is taken off the folder and called on its own, as read is below, so neither may depend
    // on "this". An empty path means the top of the project.
    return c.json({ files: await fromFolder(folder.then(({ list }) => list(c.req.query('path') || '.'))) });
  });

  app.get('/api/workspace/:id/settings/file', async (c) => {
    const folder = open(c.var.userId, c.req.param('id'));
    const { bytes } = await fromFolder(folder.then(({ read }) => read(c.req.query('path') ?? '')));
    // There is no encoding field here as in the viewer's answer: the content is always decoded as
    // UTF-8, which suits text files only.
    return c.json({ content: bytes.toString('utf8') });
  });
}
