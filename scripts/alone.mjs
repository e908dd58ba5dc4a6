// Lets one process at a time write the same files, such as a start and a test run side by side.
import { mkdirSync, readFileSync, rmSync, statSync, utimes, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** The system may have given an ended process's number to another one, but that one doesn't renew the lock. */
const SILENT_MS = 120_000;
const RENEW_MS = 5_000;

/** @param {unknown} error */
const codeOf = (error) => /** @type {NodeJS.ErrnoException} */ (error).code;

/** @param {string} lock */
function take(lock) {
  try {
    writeFileSync(lock, String(process.pid), { flag: 'wx' });
    return true;
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return false;
    rmSync(lock, { force: true }); // a full disk leaves it empty
    throw error;
  }
}

/**
 * False once the process that took it has ended without giving it back. In containers the next one often gets its
 * number, but is younger than the lock; one that is older has taken it itself, in another thread.
 * @param {string} lock
 */
function isHeld(lock) {
  try {
    const holder = Number(readFileSync(lock, 'utf8'));
    const renewedMs = statSync(lock).mtimeMs;
    const bornMs = Date.now() - 1000 * process.uptime();
    if (renewedMs < (holder === process.pid ? bornMs : Date.now() - SILENT_MS)) return false;
    return process.kill(holder, 0);
  } catch (error) {
    return codeOf(error) !== 'ESRCH';
  }
}

/**
 * @template T
 * @param {string} lock A file that exists while the work goes on.
 * @param {() => Promise<T>} work
 * @returns {Promise<T>}
 */
export async function alone(lock, work) {
  mkdirSync(dirname(lock), { recursive: true });
  let isWaiting = false;
  while (!take(lock)) {
    if (isHeld(lock)) {
      if (!isWaiting) console.log(`Waiting for the process that holds ${lock} …`);
      isWaiting = true;
      await pause(100);
    } else rmSync(lock, { force: true });
  }
  const renewing = setInterval(() => utimes(lock, new Date(), new Date(), () => {}), RENEW_MS);
  try {
    return await work();
  } finally {
    clearInterval(renewing);
    rmSync(lock, { force: true });
  }
}
