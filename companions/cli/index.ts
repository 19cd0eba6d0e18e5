/** The command-line tool, as far as the application needs it. The README tells its commands. */
import { text } from 'node:stream/consumers';
import { runBridge } from './bridge';
import { answerDesktop, type DesktopRequest, disableBridge } from './desktop';

const commands: Record<string, () => Promise<void>> = {
  'bridge desktop': async () => {
    // Reads until the other side closes stdin; the one JSON line on stdout is the answer.
    const request = JSON.parse(await text(process.stdin)) as DesktopRequest;
    process.stdout.write(`${JSON.stringify(await answerDesktop(request))}\n`);
  },
  'bridge run': runBridge,
  'bridge stop': async () => console.log((await disableBridge()) ?? 'Background access is off.'),
};

const name = process.argv.slice(2).join(' ');
/**
 * Without `hasOwn`, a name such as `toString` would find an inherited function.
 */
const command = Object.hasOwn(commands, name) ? commands[name] : undefined;
try {
  if (!command) throw new Error(`There is no command "${name}". Known: ${Object.keys(commands).join(', ')}`);
  await command();
} catch (error) {
  console.error(error instanceof Error ? error.message : String(error));
  // Sets the code instead of calling `process.exit`, which could cut off output still being
  // written.
  process.exitCode = 1;
}
