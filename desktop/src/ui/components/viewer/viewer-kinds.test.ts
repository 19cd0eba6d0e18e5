/*
 * Tables of cases for how a file's type and path choose its viewer, and its path alone the
 * language for highlighting.
 */
import { expect, test } from 'vitest';
import { highlightLanguageFor } from './highlight-language';
import { viewerKindFor } from './viewer-kinds';

// An image type outweighs the ending .md, while a Markdown type alone doesn't make a.txt Markdown.
test.each([
  ['text/markdown; charset=utf-8', 'a.md', 'markdown'],
  ['text/markdown; charset=utf-8', 'a.txt', 'code'],
  [undefined, 'notes/README.MD', 'markdown'],
  ['image/png', 'a.md', 'image'],
  ['application/octet-stream', 'a.bin', 'code'],
])('%s at %s is shown as %s', (mimeType, path, kind) => expect(viewerKindFor(mimeType, path)).toBe(kind));

test.each([
  ['images/Dockerfile', 'dockerfile'],
  ['GNUmakefile', 'makefile'],
  ['C:\\work\\CMakeLists.txt', 'cmake'],
  ['.gitignore', 'plaintext'],
  ['src/MAIN.RS', 'rust'],
  ['README', 'plaintext'],
])('%s is written in %s', (path, language) => expect(highlightLanguageFor(path)).toBe(language));
