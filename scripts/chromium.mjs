// Finds the Chromium that page tests drive, and installs one if need be.
import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';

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

/** Playwright's, if it is installed. There is none for every system. */
function ownChromium() {
  try {
    return [chromium.executablePath()].find(isProgram);
  } catch {
    return undefined;
  }
}

/** The program that `CHROMIUM` names, else one that is installed. @returns {string | undefined} */
function findChromium() {
  const named = process.env.CHROMIUM;
  if (named) return isProgram(named) ? named : undefined;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const found = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...found, ...PLACES].find(isProgram) ?? ownChromium();
}

/** @param {string} program @param {string[]} args */
const run = (program, ...args) => spawnSync(program, args, { stdio: 'ignore' }).status === 0;

const installPackage = () =>
  process.getuid?.() === 0 &&
  isProgram('/usr/bin/apt-get') &&
  run('apt-get', 'update') &&
  run('apt-get', 'install', '-y', '--no-install-recommends', 'chromium');

/** Into the user's own folder, which takes no rights. */
const installOwn = () =>
  run(process.execPath, 'node_modules/playwright-core/cli.js', 'install', '--no-shell', 'chromium');

/** @returns {string} */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  if (process.env.CHROMIUM) throw new Error(`CHROMIUM names no program: ${process.env.CHROMIUM}`);
  console.log('Installing Chromium for the page tests …');
  if (!installPackage()) installOwn();
  const installed = findChromium();
  if (installed) return installed;
  throw new Error(
    'The page tests need Chromium: install it, or name one in the environment variable CHROMIUM.',
  );
}
