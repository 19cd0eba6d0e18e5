import { relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const CALL = /\breportHandled\((new Error\([\w.]+\)|[\w.]+)\)/g;

/**
 * Tells diagnostics where an error was handled: `reportHandled(error)` becomes
 * `reportHandled(error, "desktop/src/main/quit:42")`.
 */
export const handledErrorTags = () => ({
  name: 'handled-error-tags',
  /** @type {'pre'} */
  enforce: 'pre',
  /** @param {string} code @param {string} id */
  transform(code, id) {
    if (id.includes('node_modules') || !code.includes('reportHandled(')) return;
    const module = relative(root, id.split('?')[0] ?? id)
      .split(sep)
      .join('/')
      .replace(/(\/index)?\.tsx?$/, '');
    const lines = code
      .split('\n')
      .map((line, index) => line.replace(CALL, `reportHandled($1, '${module}:${index + 1}')`));
    // No line moves, and what stands behind the call on its line is of no interest to a source map.
    return { code: lines.join('\n'), map: null };
  },
});
