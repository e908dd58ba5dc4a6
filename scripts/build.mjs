// Builds page and Node bundles, unless nothing has changed since the last time.
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const STAMP = '.cache/built.json';
const SOURCES = ['client', 'edge', 'icons', 'local', 'sample', 'bench'];
const SETTINGS = ['package-lock.json', 'vite.config.ts', 'vite.node.config.ts'];

/** The newest change among the sources. A deleted file shows in the count. */
function sourceState() {
  let newestMs = 0;
  let count = 0;
  /** @param {string} file */
  const see = (file) => {
    newestMs = Math.max(newestMs, statSync(file).mtimeMs);
    count++;
  };
  for (const folder of SOURCES.filter((each) => existsSync(each))) {
    for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) see(join(entry.parentPath, entry.name));
    }
  }
  for (const file of SETTINGS.filter((each) => existsSync(each))) see(file);
  return JSON.stringify({ newestMs, count });
}

/** @param {{ watch?: boolean }} options */
export async function build({ watch = false } = {}) {
  const state = sourceState();
  const isBuilt =
    existsSync('dist/index.html') && existsSync(STAMP) && readFileSync(STAMP, 'utf8') === state;
  if (isBuilt && !watch) return;
  console.log('Building …');
  const { build: run } = await import('vite');
  await run({ configFile: 'vite.node.config.ts' });
  if (existsSync('vite.config.ts')) {
    await run({ configFile: 'vite.config.ts', ...(watch && { build: { watch: {} } }) });
  }
  if (!watch) writeFileSync(STAMP, state);
}
