/** The local service as a program. `npm start` runs it beside the application. */
import { startService } from '.';

const service = await startService({
  port: Number(process.env.KAVU_SERVICE_PORT || 8787),
  dataFile: process.env.KAVU_SERVICE_DATA,
  openControl: process.env.KAVU_SERVICE_CONTROL === '1',
});
console.log(`Local service at ${service.url}. Codes that it would send by email are printed here.`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void service.close().then(() => process.exit(0)));
}
