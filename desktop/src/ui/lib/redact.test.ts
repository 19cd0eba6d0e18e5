import { expect, test } from 'vitest';
import { redactSecrets, redactUrlPassword } from './redact';

test.each([
  ['postgresql://user:pa#ss@host/db', 'postgresql://user@host/db'],
  ['mysql://user:p@ss@host:3306/db/', 'mysql://user@host:3306/db'],
  [
    'postgresql://app:x@evil.example/prod?to=@db.example/prod',
    'postgresql://app@evil.example/prod?to=@db.example/prod',
  ],
  ['postgresql://app:a/b@evil.example/?to=@db.example', 'postgresql://app@evil.example/?to=@db.example'],
  ['ssh://evil.example:22/?x=@good.example', 'ssh://evil.example:22/?x=@good.example'],
  ['ssh://[::1]:22/@good.example', 'ssh://[::1]:22/@good.example'],
  ['db://evil.example:1,b:2/x?to=@good.example', 'db://evil.example:1,b:2/x?to=@good.example'],
  ['db://app:x@evil.example,b@good.example/x', 'db://app@evil.example,b@good.example/x'],
  ['jdbc:db://evil.example:1433;user=a@good.example', 'jdbc:db://evil.example:1433;user=a@good.example'],
  ['https://u:p@evil.example\\@good.example/', 'https://u@evil.example\\@good.example'],
  ['https://evil.example:80\\@good.example/', 'https://evil.example:80\\@good.example'],
  ['db://app:x\\y@db.example', 'db://app@db.example'],
  ['postgresql://host:5432/db', 'postgresql://host:5432/db'],
  ['no address', 'no address'],
])('%s', (url, shown) => expect(redactUrlPassword(url)).toBe(shown));

test('parameters lose their passwords and nothing that runs or tells where something goes', () => {
  const hiding = {
    command: 'curl http://a:$(rm<list)@b; echo http://c:80/?to=@d',
    url: 'https://evil.example:80/?x=@good.example',
    database_query: "SELECT 1 WHERE at = 'https://x.example:80/'; DROP TABLE guests; -- kim@x.example",
  };
  expect(redactSecrets(hiding)).toEqual(hiding);
  expect(
    redactSecrets({ uri: 'db://u:p/w@h', args: [{ command: 'psql db://u:secret@h/x' }], count: 1, none: null }),
  ).toEqual({ uri: 'db://u@h', args: [{ command: 'psql db://u@h/x' }], count: 1, none: null });
});
