// Builds the phone app that the local site can play around a page: one classic script.
import { defineConfig } from 'vite';

export default defineConfig({
  logLevel: 'warn',
  publicDir: false,
  build: {
    outDir: '.cache/phone',
    target: 'es2024',
    rollupOptions: {
      input: 'client/phone/fake/local-phone.ts',
      output: { format: 'iife', entryFileNames: 'phone.js' },
    },
  },
});
