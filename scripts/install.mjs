// Brings the packages that the lock file names, unless they are there.
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { adviseFromNowOn, FULL_DISK } from './advice.mjs';
import { alone } from './alone.mjs';
import { runNpm } from './npm.mjs';

/** npm writes it last, so a broken installation has none. */
const INSTALLED = 'node_modules/.package-lock.json';
/** Ctrl+C, an editor's stop button, and a closed terminal. */
const STOPS = ['SIGINT', 'SIGTERM', 'SIGHUP'];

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

/** Tells the code to leave with: 0 when all is there. */
async function installMissing() {
  if (isInstalled()) return 0;
  console.log('Installing packages …');
  // All of them build the page, also where NODE_ENV says "production".
  const how = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  // A stopped npm tidies up for seconds, and the next start must wait for that.
  let stopped = 0;
  const stop = () => {
    stopped = 130;
  };
  for (const signal of STOPS) process.on(signal, stop);
  const [status] = await once(runNpm(['ci', ...how], 'inherit'), 'close');
  for (const signal of STOPS) process.off(signal, stop);
  if (status === 0 && !existsSync(INSTALLED)) {
    console.error(`npm has left out files, as it does on a full disk. ${FULL_DISK}`);
    return 1;
  }
  return stopped || (status ?? 1);
}

/** Each command begins with it. */
export async function install() {
  adviseFromNowOn();
  const code = await alone('.cache/installing', installMissing);
  if (code) process.exit(code);
}
