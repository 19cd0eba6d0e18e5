/** Which viewer shows a file. */
export type ViewerKind = 'code' | 'markdown' | 'image' | 'media' | 'pdf' | 'docx' | 'xlsx' | 'pptx';

const OFFICE = 'application/vnd.openxmlformats-officedocument';

/**
 * Typed as a full `Record`, so a new `ViewerKind` without a row here does not compile. Each type
 * should stand in one row only: in the reversed map, a later row would replace an earlier one.
 */
const MIME_TYPES: Record<ViewerKind, string[]> = {
  code: [
    'text/plain',
    'text/javascript',
    'text/typescript',
    'application/json',
    'text/html',
    'text/css',
    'text/x-python',
    'application/x-python-code',
    'text/x-java-source',
    'text/x-c',
    'text/x-c++src',
    'text/x-go',
    'text/x-rust',
    'text/x-sh',
    'application/xml',
    'text/xml',
    'application/x-yaml',
    'text/yaml',
    'text/x-toml',
  ],
  markdown: ['text/markdown', 'text/x-markdown'],
  image: ['image/png', 'image/jpeg', 'image/gif', 'image/svg+xml', 'image/webp', 'image/bmp', 'image/x-icon'],
  media: [
    'audio/mpeg',
    'audio/mp3',
    'audio/wav',
    'audio/x-wav',
    'audio/ogg',
    'audio/flac',
    'audio/aac',
    'audio/webm',
    'audio/mp4',
    'video/mp4',
    'video/webm',
    'video/ogg',
    'video/quicktime',
    'video/x-matroska',
  ],
  pdf: ['application/pdf'],
  docx: [`${OFFICE}.wordprocessingml.document`],
  xlsx: [`${OFFICE}.spreadsheetml.sheet`],
  pptx: [`${OFFICE}.presentationml.presentation`],
};

/**
 * Reversed for lookup by type: `'application/pdf'` leads to `'pdf'`. `Object.entries` widens the
 * keys to `string`, hence the cast.
 */
export const VIEWER_KIND_BY_MIME: ReadonlyMap<string, ViewerKind> = new Map(
  Object.entries(MIME_TYPES).flatMap(([kind, types]) => types.map((type) => [type, kind as ViewerKind] as const)),
);

/**
 * A listed type wins over the file name, so `README.md` sent as `text/plain` opens as `'code'`.
 */
export function viewerKindFor(mimeType: string | undefined, path: string): ViewerKind {
  const kind = VIEWER_KIND_BY_MIME.get(mimeType ?? '');
  // Reached without a type or with an unlisted one: `notes.MD` gives `'markdown'`, anything else,
  // even `photo.png`, gives `'code'`.
  return kind ?? (/\.(md|markdown)$/i.test(path) ? 'markdown' : 'code');
}

/** Such a file can be read as what it means or as what it is written in. */
export const hasPreviewToggle = (kind: ViewerKind): boolean => kind === 'markdown';
