/** What each operating system is asked, as far as it can be seen without one. */
import { expect, it } from 'vitest';
import { dialogPrograms } from './dialog-commands';
import { usualBrowserPlaces } from './find-browser';
import { defaultUserDataFolder } from './folders';
import { openCommand, showCommand } from './system';
import { isOfInstalled, linuxDesktopEntry, windowsRegistryCommands } from './url-scheme';

it('keeps user data where the system wants it', () => {
  expect(defaultUserDataFolder('linux', {}, '/home/ada')).toBe('/home/ada/.config/Kavu');
  // XDG_CONFIG_HOME replaces the whole `.config` path, so the home folder no longer counts.
  expect(defaultUserDataFolder('linux', { XDG_CONFIG_HOME: '/cfg' }, '/home/ada')).toBe('/cfg/Kavu');
  expect(defaultUserDataFolder('darwin', {}, '/Users/ada')).toBe('/Users/ada/Library/Application Support/Kavu');
});

it('looks for a browser in the usual places', () => {
  expect(usualBrowserPlaces('linux', { PATH: '/usr/bin' })).toContain('/usr/bin/chromium');
  // Index 0 pins the order as well: Chrome comes first here and on Windows.
  expect(usualBrowserPlaces('darwin', { HOME: '/Users/ada' })[0]).toMatch(/^\/Applications\/Google Chrome\.app\//);
  expect(usualBrowserPlaces('win32', { LOCALAPPDATA: 'C:\\L' })[0]).toBe(
    'C:\\L\\Google\\Chrome\\Application\\chrome.exe',
  );
});

it('registers links with a command that survives any folder name', () => {
  const command = ['/opt/a "b"/node', '/opt/100%\\$x/app.js'];
  const entry = linuxDesktopEntry('kavu', { command, environment: {} });
  // Quoting happens twice. In the second word the Exec rule turns `%\$` into `%%\\\$`, then the
  // rule for values in the file doubles each backslash, which makes six.
  expect(entry).toContain(String.raw`Exec="/opt/a \\"b\\"/node" "/opt/100%%\\\\\\$x/app.js" %u`);
  expect(entry).toContain('MimeType=x-scheme-handler/kavu;');
  expect(windowsRegistryCommands('kavu', ['C:\\node.exe', 'C:\\app.js']).at(-1)).toContain(
    '"C:\\node.exe" "C:\\app.js" "%1"',
  );
});

it('starts for a link what finds the same service, and leaves an installed application its place', () => {
  const checkout = { command: ['/usr/bin/node', '/work/app.js'], environment: { URL: 'http://localhost:1' } };
  const hidden = linuxDesktopEntry('kavu', { ...checkout, isHidden: true });
  // Name and value are quoted together as one word for `env`, and the line break shows that
  // nothing follows `%u`.
  expect(hidden).toContain('Exec=env "URL=http://localhost:1" "/usr/bin/node" "/work/app.js" %u\n');
  expect(hidden).toContain('\nNoDisplay=true\n');
  const installed = linuxDesktopEntry('kavu', { command: ['/opt/kavu/kavu'], environment: {} });
  // The last one is what a checkout wrote into the menu before.
  const entries = ['', hidden, installed, linuxDesktopEntry('kavu', { ...checkout, environment: {} })];
  // The hidden entry is ruled out by its NoDisplay line. The last has no such line and is known by
  // the checkout's command alone, since the environment is not compared.
  expect(entries.map((entry) => isOfInstalled(entry, checkout))).toEqual([false, false, true, false]);
});

it('gives values to other programs as arguments or environment, never as part of a script', () => {
  // Holds both kinds of quotes, a command substitution and a semicolon, so a shell or script that
  // parsed it would change it.
  const value = `it's "$(x)"; exit`;
  const request = { folder: '/tmp', name: value, filter: { name: 'PDF documents', extensions: ['pdf'] } };
  const message = { title: 'Kavu', message: value };
  for (const [platform, desktop] of [['darwin'], ['win32'], ['linux'], ['linux', 'KDE']] as const) {
    const [dialog] = dialogPrograms(platform, desktop);
    const commands = [dialog!.message('error', message), dialog!.savePath(request), openCommand(platform, value)];
    for (const { args, environment } of commands) {
      // Arguments and environment count together, because a platform may use either; the value
      // must arrive whole, and in one place.
      const places = [...args, ...Object.values(environment ?? {})].filter((place) => place.includes(value));
      expect(places).toHaveLength(1);
      // Anchored at both ends: besides the value, only an option name and the folder of the save
      // path may stand there.
      expect(places[0]).toMatch(/^(--(text|filename)=)?(\/tmp\/)?it's "\$\(x\)"; exit$/);
    }
  }
  // The address stands between single quotes, so a bare apostrophe in the path would end it early.
  expect(showCommand('linux', `/tmp/it's`).args.at(-2)).toBe("['file:///tmp/it%27s']");
});
