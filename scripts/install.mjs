// Brings the packages that the lock file names, unless they are there.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';

/** npm writes it last, so a broken installation has none. */
const INSTALLED = 'node_modules/.package-lock.json';

/**
 * @typedef {object} Package
 * @property {string} [version]
 * @property {boolean} [optional]
 * @property {string[]} [os]
 * @property {string[]} [cpu]
 * @property {string[]} [libc]
 */

/** @param {string} lock @returns {Record<string, Package>} */
const packagesOf = (lock) => JSON.parse(readFileSync(lock, 'utf8')).packages;

/**
 * Optional packages are programs for one system each. Those that ask for a certain C library come with others that
 * don't, so that nobody has to know which one this system has.
 * @param {Package} wanted
 */
const isForHere = ({ optional, os, cpu, libc }) =>
  !optional || (os?.includes(process.platform) && cpu?.includes(process.arch) && !libc);

/** Also false for the packages of another system, as when a container shares this folder. */
function isInstalled() {
  if (!existsSync(INSTALLED)) return false;
  const installed = packagesOf(INSTALLED);
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, wanted]) =>
      path === '' || !isForHere(wanted) || installed[path]?.version === wanted.version,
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
  // All of them build the page, also where NODE_ENV says "production".
  const how = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  const { status } = spawnSync('npm', ['ci', ...how], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status !== 0) process.exit(status ?? 1);
}
