// Compiles the modules that run as WebAssembly, each to a file beside the unit that loads it.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { alone } from './alone.mjs';

/** The folder that holds the entry, the result, what else it is made of, and its memory's manager. */
const MODULES = [
  { entry: 'client/gpuenc/module', result: 'client/gpuenc/gpuenc.wasm', runtime: 'stub' },
  {
    entry: 'client/route/module',
    result: 'client/route/search/route-search.wasm',
    shared: ['client/route/search/core'],
    runtime: 'minimal',
  },
];

const FLAGS = ['-O3', '--noAssert', '--use', 'abort=', '--enable', 'simd'];
/** Vectors as arguments between the module's own files. */
const QUIET = ['--disableWarning', '112'];

/** @param {string} path */
const changedMs = (path) => statSync(path).mtimeMs;

/** @param {string[]} folders @param {string} result */
function isFresh(folders, result) {
  if (!existsSync(result)) return false;
  const files = folders.flatMap((folder) => readdirSync(folder).map((name) => join(folder, name)));
  const sources = ['package-lock.json', 'scripts/wasm.mjs', ...files];
  return Math.max(...sources.map(changedMs)) < changedMs(result);
}

async function compileChanged() {
  for (const { entry, result, shared = [], runtime } of MODULES) {
    if (isFresh([entry, ...shared], result)) continue;
    const compiler = 'node_modules/assemblyscript/bin/asc.js';
    const { status } = spawnSync(
      process.execPath,
      [compiler, join(entry, 'index.ts'), ...FLAGS, ...QUIET, '--runtime', runtime, '-o', result],
      { stdio: 'inherit' },
    );
    if (status !== 0) throw new Error(`${entry} does not compile.`);
  }
}

export const compileModules = () => alone('.cache/compiling', compileChanged);
