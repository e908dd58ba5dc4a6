// Brings the packages that the lock file names, unless they are there.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';

/** npm writes it last, so a broken installation has none. */
const INSTALLED = 'node_modules/.package-lock.json';

/** @param {string} lock @returns {Record<string, { version?: string, optional?: boolean }>} */
const packagesOf = (lock) => JSON.parse(readFileSync(lock, 'utf8')).packages;

/** Optional packages are mostly those of other systems. */
function isInstalled() {
  if (!existsSync(INSTALLED)) return false;
  const installed = packagesOf(INSTALLED);
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { version, optional }]) =>
      path === '' || optional || installed[path]?.version === version,
  );
}

/** As `engines` in package.json says. */
function isNodeFit() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  return major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22;
}

export function install() {
  if (!isNodeFit()) {
    console.error(
      `This needs Node 20.19, 22.12 or newer; you have ${process.versions.node}. See nodejs.org.`,
    );
    process.exit(1);
  }
  if (isInstalled()) return;
  console.log('Installing packages …');
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}
