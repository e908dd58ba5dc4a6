// npm test: brings what it needs, then checks types, style, units and pages.
import { spawn } from 'node:child_process';
import { ensureChromium } from './chromium.mjs';
import { install } from './install.mjs';

/**
 * Its output comes in one piece at the end, so that checks that run side by side stay apart.
 * @param {string} name
 * @param {string} script As package.json names it.
 * @returns {Promise<string>} The name, if it failed.
 */
function check(name, script) {
  const startMs = Date.now();
  return new Promise((resolve) => {
    const child = spawn('npm', ['run', '--silent', script], {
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
      resolve(code === 0 ? '' : name);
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
const results = [
  ...(await Promise.all([check('types', 'types'), check('style', 'lint'), check('units', 'unit')])),
  // Alone, since the pages are drawn on all cores.
  await check('pages', 'page'),
];
const failed = results.filter(Boolean);
const names = failed.length ? ` (${failed.join(', ')})` : '';
console.log(`\nchecks: ${results.length - failed.length} passed, ${failed.length} failed${names}`);
process.exitCode = failed.length ? 1 : 0;
