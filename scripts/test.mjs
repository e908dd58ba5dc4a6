// npm test: brings what it needs, then checks types, style, units and pages.
import { spawn } from 'node:child_process';
import { ensureChromium } from './chromium.mjs';
import { install } from './install.mjs';

/**
 * Its output comes in one piece at the end, so that checks that run side by side stay apart.
 * @param {string} name
 * @param {string[]} command
 */
function check(name, command) {
  const startMs = Date.now();
  return new Promise((resolve) => {
    const child = spawn('npm', ['run', '--silent', ...command], {
      shell: process.platform === 'win32',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    /** @type {Buffer[]} */
    const output = [];
    child.stdout.on('data', (data) => output.push(data));
    child.stderr.on('data', (data) => output.push(data));
    child.on('close', (code) => {
      const seconds = ((Date.now() - startMs) / 1000).toFixed(1);
      console.log(`\n=== ${name}: ${code === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
      process.stdout.write(Buffer.concat(output));
      resolve(code === 0);
    });
  });
}

install();
try {
  process.env.CHROMIUM = ensureChromium();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
const quick = await Promise.all([
  check('types', ['types']),
  check('style', ['lint']),
  check('units', ['unit']),
]);
const { build } = await import('./build.mjs');
await build();
const results = [...quick, await check('pages', ['page'])];
const failed = results.filter((isFine) => !isFine).length;
console.log(`\nchecks: ${results.length - failed} passed, ${failed} failed`);
process.exitCode = failed ? 1 : 0;
