// npm start: builds what has changed, starts the local service and opens the application.
// CORVESSA_BACKEND_URL names another service; then none is started here.
import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { prepare, root, run } from './prepare.mjs';

prepare();
run(process.execPath, ['scripts/build.mjs']);

const port = process.env.KAVU_SERVICE_PORT || '8787';
const backend = process.env.CORVESSA_BACKEND_URL || `http://localhost:${port}`;
const service = process.env.CORVESSA_BACKEND_URL ? null : await startService();

const application = spawn(process.execPath, ['dist/main/bootstrap.js', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
  env: { ...process.env, CORVESSA_BACKEND_URL: backend },
});
application.on('exit', (code) => {
  service?.kill();
  process.exitCode = code ?? 1;
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => application.kill(signal));

/** Resolves once the service answers, and gives its process; none when an earlier start's is there already. */
async function startService() {
  const answers = () =>
    fetch(`${backend}/auth/issuer`).then(
      (reply) => reply.ok,
      () => false,
    );
  if (await answers()) return null;
  const child = spawn(process.execPath, ['dist/service/server.js'], {
    cwd: root,
    stdio: 'inherit',
    env: {
      ...process.env,
      KAVU_SERVICE_PORT: port,
      KAVU_SERVICE_DATA: process.env.KAVU_SERVICE_DATA || join(homedir(), '.kavu', 'local-service.jsonl'),
    },
  });
  let ended = false;
  child.on('exit', () => {
    ended = true;
  });
  while (!ended) {
    if (await answers()) return child;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  console.error(`The local service could not start on port ${port}.`);
  process.exit(1);
}
