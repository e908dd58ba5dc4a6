// Builds what runs in Node (the local site, the sample world, measurements), since Node 20 runs no
// TypeScript. Worker threads start from the file beside the bundle that bears their entry's name.
import { existsSync } from 'node:fs';
import { defineConfig } from 'vite';

const ENTRIES = {
  start: 'local/start.ts',
  'make-world': 'sample/make-world.ts',
  'world-worker': 'sample/world-worker.ts',
  'bake-worker': 'sample/bake-worker.ts',
  'draw-ground': 'sample/draw-ground.ts',
  bench: 'bench/bench.ts',
};

export default defineConfig({
  logLevel: 'warn',
  publicDir: false,
  build: {
    ssr: true,
    outDir: '.cache/node',
    target: 'node20',
    minify: false,
    rollupOptions: {
      input: Object.fromEntries(Object.entries(ENTRIES).filter(([, file]) => existsSync(file))),
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
});
