// Builds the programs into dist/: node scripts/build.mjs [main] [bridge] [ui] [service] [companion]
import { existsSync, readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { handledErrorTags } from './handled-error-tags.mjs';

/**
 * The path ends with a slash, because `..` resolves to a folder URL. That is why paths below are
 * joined to it without a separator, as in `${root}vite.config.ts`.
 */
const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * `emptyOutDir` clears the folder before each build, so two programs must not share an `outDir`:
 * the later one would delete the earlier one's files.
 */
const nodeProgram = (entry, outDir) => ({
  configFile: false,
  root,
  logLevel: 'warn',
  plugins: [handledErrorTags()],
  build: {
    ssr: entry,
    outDir,
    emptyOutDir: true,
    target: 'node20',
    minify: false,
    sourcemap: true,
    rollupOptions: { output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' } },
  },
});

const programs = {
  main: nodeProgram('desktop/src/main/bootstrap.ts', 'dist/main'),
  service: nodeProgram('service/server.ts', 'dist/service'),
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

// The programs that the application starts lie beside it, each with its script in a "dist" folder of its own.
for (const name of readdirSync(`${root}companions`)) {
  // When a companion has both files, `cli.ts` wins, since `find` stops at the first that exists. A
  // folder with neither is passed over and does not become a program.
  const entry = ['cli.ts', 'index.ts'].find((file) => existsSync(`${root}companions/${name}/${file}`));
  if (entry) programs[name] = nodeProgram(`companions/${name}/${entry}`, `companions/${name}/dist`);
}

const wanted = process.argv.slice(2);
for (const name of wanted.length ? wanted : Object.keys(programs)) {
  const config = programs[name];
  if (!config) throw new Error(`No program is called ${name}`);
  // The `ui` entry holds no `build` part here, so `entry` is undefined for it and the check below
  // is skipped.
  const entry = config.build?.ssr ?? config.build?.lib?.entry;
  if (entry && !existsSync(`${root}${entry}`)) throw new Error(`${entry} is missing`);
  await build(config);
}
