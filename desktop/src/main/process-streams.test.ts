import { expect, it, vi } from 'vitest';
import { ignoreBrokenPipes } from './process-streams';

it('takes a closed terminal for no failure, and tells any other one once', () => {
  const listen = vi.spyOn(process.stderr, 'on').mockReturnThis();
  vi.spyOn(process.stdout, 'on').mockReturnThis();
  ignoreBrokenPipes();
  vi.restoreAllMocks();
  const onError = listen.mock.calls[0]?.[1] as (error: Error) => void;
  const fail = (code: string) => () => onError(Object.assign(new Error(code), { code }));

  for (const code of ['EPIPE', 'EIO']) expect(fail(code)).not.toThrow();
  expect(fail('ENOTCONN')).toThrow('ENOTCONN');
  expect(fail('ENOTCONN')).not.toThrow();
});
