// npm test: brings what it needs, then checks types, style, units and pages.
import { install } from './install.mjs';
import { runNpm } from './npm.mjs';

/**
 * Its output comes in one piece at the end, so that checks that run side by side stay apart.
 * @param {string} name
 * @param {string} script As package.json names it.
 * @returns {Promise<string>} The name, if it failed.
 */
function check(name, script) {
  const startMs = Date.now();
  return new Promise((resolve) => {
    const child = runNpm(['run', '--silent', script], ['ignore', 'pipe', 'pipe']);
    /** @type {Buffer[]} */
    const output = [];
    child.stdout?.on('data', (data) => output.push(data));
    child.stderr?.on('data', (data) => output.push(data));
    child.on('close', (code) => {
      const seconds = ((Date.now() - startMs) / 1000).toFixed(1);
      console.log(`\n=== ${name}: ${code === 0 ? 'passed' : 'FAILED'} in ${seconds} s`);
      process.stdout.write(Buffer.concat(output));
      resolve(code === 0 ? '' : name);
    });
  });
}

await install();
const { ensureChromium } = await import('./chromium.mjs');
const results = await Promise.all([
  check('types', 'types'),
  check('style', 'lint'),
  check('units', 'unit'),
]);
try {
  process.env.CHROMIUM = ensureChromium();
  // Alone, since the pages are drawn on all cores.
  results.push(await check('pages', 'page'));
} catch (error) {
  console.error(`\n${error instanceof Error ? error.message : error}`);
  results.push('pages');
}
const failed = results.filter(Boolean);
const names = failed.length ? ` (${failed.join(', ')})` : '';
console.log(`\nchecks: ${results.length - failed.length} passed, ${failed.length} failed${names}`);
process.exitCode = failed.length ? 1 : 0;
