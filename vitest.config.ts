// Two kinds of tests: `unit` beside the code, without a browser; `page` in e2e/, in Chromium.
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{client,edge,sample,local}/**/*.test.ts'],
          environment: 'node',
          pool: 'threads', // they start sooner than processes
          // Tests tell what is wrong, not how busy the machine is.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'page',
          include: ['e2e/**/*.test.ts'],
          environment: 'node',
          pool: 'threads',
          globalSetup: 'e2e/setup.ts',
          maxWorkers: 4,
          isolate: false, // their pages keep them apart
          // One software renderer draws for all pages: a moment's standstill is no fault of theirs. What a page itself
          // throws is, though only one of two runs shows it.
          retry: { count: 1, condition: /^(?!fault: )/ },
          expect: { poll: { timeout: 15_000 } },
          testTimeout: 240_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
