// Builds the page and what runs in Node, unless nothing has changed since the last time.
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { alone } from './alone.mjs';
import { compileModules } from './wasm.mjs';

const PAGE = 'vite.config.ts';
const FOR_NODE = 'vite.node.config.ts';
const FAKE_PHONE = 'vite.phone.config.ts';
const STAMP = '.cache/built';
const SOURCES = ['client', 'edge', 'icons', 'local', 'sample', 'bench'];

/** Differs as soon as a source is changed, added, moved or deleted. */
function sourceState() {
  const digest = createHash('sha256');
  /** @param {string} file */
  const see = (file) => {
    const { mtimeMs, size } = statSync(file);
    digest.update(`${file} ${mtimeMs} ${size}\n`);
  };
  for (const folder of SOURCES) {
    for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
      if (entry.isFile()) see(join(entry.parentPath, entry.name));
    }
  }
  const settings = process.env.SERVICES ? [process.env.SERVICES] : [];
  for (const file of ['package-lock.json', PAGE, FOR_NODE, FAKE_PHONE, ...settings]) see(file);
  return digest.digest('hex');
}

async function buildChanged() {
  await compileModules();
  const state = sourceState();
  const isBuilt = existsSync('dist/index.html') && existsSync(STAMP);
  if (isBuilt && readFileSync(STAMP, 'utf8') === state) return;
  console.log('Building …');
  rmSync(STAMP, { force: true }); // a build that fails half way must not count
  const vite = await import('vite');
  await vite.build({ configFile: FOR_NODE });
  await vite.build({ configFile: FAKE_PHONE });
  await vite.build({ configFile: PAGE });
  writeFileSync(STAMP, state);
}

export const build = () => alone('.cache/building', buildChanged);

/** Builds the page on each change from now on. */
export async function watchPage() {
  const vite = await import('vite');
  // The page that is there is served until the new one has been written over it.
  const build = { watch: {}, emptyOutDir: false };
  const plugins = [{ name: 'compile-modules', buildStart: compileModules }];
  const watcher = await vite.build({ configFile: PAGE, build, plugins });
  if (!('on' in watcher)) return;
  watcher.on('event', ({ code }) => {
    if (code === 'BUNDLE_END') console.log(`Built the page at ${new Date().toLocaleTimeString()}.`);
  });
}
