/*
 * Checks that error details consist only of listed classes, well-formed codes and places below
 * known folders. Thrown values of several shapes go through `safeErrorDetails`, and reports sent
 * by the page through `readUiDiagnostic`. Whole results are compared, so a private text that slips
 * into an additional field fails the test.
 */
import { expect, test } from 'vitest';
import { readUiDiagnostic, safeErrorDetails } from './diagnostic-error';

test('an error is told by class, code and our own places, never by its text', () => {
  // The code of the cause wins over 'lower_case'. The first frame must start at `dist`, not at the
  // earlier `src`; the `node:` frame has no known folder, and the last place exceeds 240
  // characters.
  const error = Object.assign(new TypeError('token abc'), {
    code: 'lower_case',
    cause: { code: 'ENOTFOUND', syscall: 'getaddrinfo', hostname: 'secret.example', errno: -3008 },
    stack: [
      'TypeError: token abc',
      '    at run (file:///home/anna/src/kavu/dist/main/main.js:12:34)',
      '    at async file:///home/anna/kavu/node_modules/undici/index.js:5:6',
      '    at node:internal/process/task_queues:95:5',
      `    at file:///x/src/${'a'.repeat(240)}.js:1:1`,
    ].join('\n'),
  });
  expect(safeErrorDetails(error)).toEqual({
    name: 'TypeError',
    code: 'ENOTFOUND',
    frames: ['dist/main/main.js:12:34', 'node_modules/undici/index.js:5:6'],
    network_causes: [{ code: 'ENOTFOUND', errno: -3008, syscall: 'getaddrinfo' }],
  });
});

// The code of 65 characters is one over the limit.
test.each([
  ['text', 'token abc'],
  ['nothing', null],
  ['an unknown class', { name: 'SecretError', code: 'X'.repeat(65) }],
  [
    'an object that cannot be read',
    new Proxy(
      {},
      {
        // Throws on the first property read, which leads into the `catch`.
        get: () => {
          throw new Error();
        },
      },
    ),
  ],
])('a thrown %s says nothing more than that', (_, thrown) => {
  expect(safeErrorDetails(thrown)).toEqual({ name: 'Error' });
});

test('a report of the page is vetted field by field', () => {
  expect(
    readUiDiagnostic({
      event: 'react_error',
      name: 'RangeError',
      code: 'ECONNRESET',
      message: 'private',
      frames: ['dist/ui/assets/index.js:1:2', 'src/ui/App.tsx:3:4', '/home/anna/x.js:1:1', 7],
      source: 'desktop/src/ui/App:1',
      status: 599,
    }),
  ).toEqual({
    event: 'react_error',
    details: {
      name: 'RangeError',
      code: 'ECONNRESET',
      frames: ['dist/ui/assets/index.js:1:2', 'src/ui/App.tsx:3:4'],
      network_causes: [{ code: 'ECONNRESET' }],
      source: 'desktop/src/ui/App:1',
      status: 599,
    },
  });
  // 600 is one past the last status, and the source lacks its leading `desktop/`. The empty
  // `frames` stays in a page report.
  expect(readUiDiagnostic({ event: 'console_error', source: 'src/ui/App:1', status: 600 })).toEqual({
    event: 'console_error',
    details: { name: 'Error', frames: [] },
  });
  expect(readUiDiagnostic({ event: 'main_process_error' })).toBeNull();
  expect(readUiDiagnostic(undefined)).toBeNull();
});
