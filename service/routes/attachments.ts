/*
 * Takes in files and gives them back, for chat threads, conversations and channels. Uploads go
 * through `take`, which checks a file before it is stored, and downloads through `give`, which
 * leaves it to `own` whether the user may see the file. A third way hands out an address with a
 * random key, which is kept in memory together with its file.
 */
import type { Context } from 'hono';
import { refuse } from '../answers';
import type { App, Env, Service } from '../service';
import { correspondenceOf } from '../state/correspondence';
import { filesOf, type StoredFile } from '../state/files';
import { ownThread } from '../thread-access';

const LARGEST_FILE = 50 * 1024 * 1024;
const GONE = 'This file is no longer there.';

export function register(app: App, service: Service): void {
  const files = filesOf(service);

  async function take(c: Context<Env>): Promise<StoredFile> {
    const { file } = await c.req.parseBody();
    if (!(file instanceof File)) refuse(422, 'The file is missing.');
    // Exactly 52,428,800 bytes still pass. The size is known only once the whole body has been
    // parsed.
    if (file.size > LARGEST_FILE) refuse(413, 'Files can have at most 50 MB.');
    return files.keep(c.var.userId, file);
  }

  /** The user's own file, or one that came to them with a message. */
  function own(userId: string, id: string): StoredFile {
    const file = files.get(id);
    // A file that the user may not see gets the same 404 as a missing one, so the answer doesn't
    // reveal which ids exist.
    const isSeen = file && (file.userId === userId || correspondenceOf(service).maySeeFile(userId, id));
    return isSeen ? file : refuse(404, GONE);
  }

  function give(c: Context<Env>, id: string) {
    const file = own(c.var.userId, id);
    // Any other value falls back to `attachment`, so text from the query never gets into the
    // header.
    const disposition = c.req.query('disposition') === 'inline' ? 'inline' : 'attachment';
    return c.body(Buffer.from(file.base64, 'base64'), 200, {
      'Content-Type': file.type,
      'Content-Disposition': `${disposition}; filename*=UTF-8''${encodeURIComponent(file.name)}`,
      'X-Content-Type-Options': 'nosniff',
    });
  }

  app.post('/api/chat/thread/:id/attachments/upload', async (c) => {
    // Called for its check alone, before the upload is read.
    ownThread(service, c.var.userId, c.req.param('id'));
    const { id, name, size, type } = await take(c);
    return c.json({ uri: `/api/workspace/uploads/${id}/${encodeURIComponent(name)}`, name, size, type });
  });

  // The name only makes the address readable; the file is found by its id.
  app.get('/api/workspace/uploads/:id/:name', (c) => give(c, c.req.param('id')));

  app.post('/api/a2a/attachments/upload', async (c) => {
    const { id, name, size, type } = await take(c);
    return c.json({ upload_id: id, filename: name, size, content_type: type });
  });

  app.get('/api/a2a/attachments/:id', (c) => give(c, c.req.param('id')));

  app.get('/api/channels/media/:id', (c) => give(c, c.req.param('id')));

  /** An address that opens without signing in, good as long as the service runs. */
  const opened = new Map<string, StoredFile>();

  app.post('/api/a2a/attachments/:id/open-url', (c) => {
    const key = crypto.randomUUID();
    // Access is checked here, when the address is made, and not again when it is opened.
    opened.set(key, own(c.var.userId, c.req.param('id')));
    return c.json({ url: `${new URL(c.req.url).origin}/files/${key}` });
  });

  app.get('/files/:key', (c) => {
    const file = opened.get(c.req.param('key')) ?? refuse(404, GONE);
    // `sandbox` keeps an HTML file from running scripts or acting as a page of the service's
    // origin.
    return c.body(Buffer.from(file.base64, 'base64'), 200, {
      'Content-Type': file.type,
      'Content-Security-Policy': 'sandbox',
      'X-Content-Type-Options': 'nosniff',
    });
  });
}
