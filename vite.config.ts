import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { handledErrorTags } from './scripts/handled-error-tags.mjs';

/** The page: built for `npm start`, served on port 5173 in development mode. */
export default defineConfig({
  root: 'desktop/src/ui',
  base: './',
  plugins: [handledErrorTags(), react(), tailwindcss()],
  server: { fs: { allow: ['../../..'] }, host: 'localhost', port: 5173, strictPort: true },
  build: { outDir: '../../../dist/ui', emptyOutDir: true, target: 'chrome120', chunkSizeWarningLimit: 2000 },
});
