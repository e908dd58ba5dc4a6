// Compiles the modules that run as WebAssembly, each to a file beside the unit that loads it.
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { alone } from './alone.mjs';

/** The folder with the source, and the result. */
const MODULES = [['client/gpuenc/module', 'client/gpuenc/gpuenc.wasm']];

const FLAGS = ['-O3', '--runtime', 'stub', '--noAssert', '--use', 'abort=', '--enable', 'simd'];
/** Vectors as arguments between the module's own files. */
const QUIET = ['--disableWarning', '112'];

/** @param {string} path */
const changedMs = (path) => statSync(path).mtimeMs;

/** @param {string} folder @param {string} result */
function isFresh(folder, result) {
  if (!existsSync(result)) return false;
  const sources = ['package-lock.json', ...readdirSync(folder).map((name) => join(folder, name))];
  return Math.max(...sources.map(changedMs)) < changedMs(result);
}

async function compileChanged() {
  for (const [folder, result] of MODULES) {
    if (isFresh(folder, result)) continue;
    const compiler = 'node_modules/assemblyscript/bin/asc.js';
    const { status } = spawnSync(
      process.execPath,
      [compiler, join(folder, 'index.ts'), ...FLAGS, ...QUIET, '-o', result],
      { stdio: 'inherit' },
    );
    if (status !== 0) throw new Error(`${folder} does not compile.`);
  }
}

export const compileModules = () => alone('.cache/compiling', compileChanged);
