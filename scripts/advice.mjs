// Says in a sentence what only a person can mend.
import { accessSync, constants } from 'node:fs';

export const FULL_DISK = 'Make room on the disk: this takes 1 GB.';

/** @type {Record<string, string>} */
const ADVICE = {
  ENOSPC: FULL_DISK,
  EACCES: 'Make this folder yours, with all that lies in it.',
  EROFS: 'Copy this folder to a place where you may write.',
};

/** As `engines` in package.json says. */
function isNodeFit() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  return major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22;
}

/** Why nothing can work here; empty if it can. */
function faultHere() {
  if (!isNodeFit()) {
    return `This needs Node 20.19, 22.12 or newer; you have ${process.versions.node}. See nodejs.org.`;
  }
  const folder = process.cwd();
  // The tools read the path as an address too.
  const [sign] = /[#%*?]/.exec(folder) ?? [];
  return sign ? `The tools stumble over the "${sign}" in ${folder}: rename that folder.` : '';
}

/** For the begin of each command. A bug keeps its stack trace. */
export function adviseFromNowOn() {
  process.on('uncaughtException', (/** @type {NodeJS.ErrnoException} */ error) => {
    const advice = ADVICE[error.code ?? ''];
    console.error(advice ? `${advice} (${error.message})` : error);
    process.exit(1);
  });
  const fault = faultHere();
  if (fault) {
    console.error(fault);
    process.exit(1);
  }
  accessSync('.', constants.W_OK);
}
