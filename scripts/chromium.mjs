// Finds the Chromium that page tests drive, and installs one from the system's packages if need be.
import { execFileSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
/** On macOS and Windows it is on no PATH. */
const PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  `${process.env.ProgramFiles}/Google/Chrome/Application/chrome.exe`,
];

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The program that `CHROMIUM` names, else one that is installed. @returns {string | undefined} */
function findChromium() {
  const named = process.env.CHROMIUM;
  if (named) return isProgram(named) ? named : undefined;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...found, ...PLACES].find(isProgram);
}

/** @returns {string} */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.env.CHROMIUM) throw new Error(`CHROMIUM names no program: ${process.env.CHROMIUM}`);
  if (process.getuid?.() === 0 && isProgram('/usr/bin/apt-get')) {
    console.log('Installing Chromium from the system packages for the page tests …');
    const run = (/** @type {string[]} */ args) =>
      execFileSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'] });
    try {
      run(['update']);
      run(['install', '-y', '--no-install-recommends', 'chromium']);
    } catch {
      // The sentence below says what to do.
    }
  }
  const installed = findChromium();
  if (installed) return installed;
  throw new Error(
    'The page tests need Chromium: install it, or name one in the environment variable CHROMIUM.',
  );
}
