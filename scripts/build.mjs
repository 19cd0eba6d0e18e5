// Builds the programs into dist/: node scripts/build.mjs [main] [bridge] [ui] [service]
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { handledErrorTags } from './handled-error-tags.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

const nodeProgram = (name, entry) => ({
  configFile: false,
  root,
  logLevel: 'warn',
  plugins: [handledErrorTags()],
  build: {
    ssr: entry,
    outDir: `dist/${name}`,
    emptyOutDir: true,
    target: 'node20',
    minify: false,
    sourcemap: true,
    rollupOptions: { output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' } },
  },
});

const programs = {
  main: nodeProgram('main', 'desktop/src/main/bootstrap.ts'),
  service: nodeProgram('service', 'service/server.ts'),
  bridge: {
    configFile: false,
    root,
    logLevel: 'warn',
    plugins: [handledErrorTags()],
    build: {
      lib: {
        entry: 'desktop/src/bridge/bridge.ts',
        formats: ['iife'],
        name: 'kavuBridge',
        fileName: () => 'bridge.js',
      },
      outDir: 'dist/bridge',
      emptyOutDir: true,
      target: 'chrome120',
    },
  },
  ui: { configFile: `${root}vite.config.ts`, logLevel: 'warn' },
};

const wanted = process.argv.slice(2);
for (const name of wanted.length ? wanted : Object.keys(programs)) {
  const config = programs[name];
  if (!config) throw new Error(`No program is called ${name}`);
  const entry = config.build?.ssr ?? config.build?.lib?.entry;
  if (entry && !existsSync(`${root}${entry}`)) throw new Error(`${entry} is missing`);
  await build(config);
}
