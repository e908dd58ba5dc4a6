// The list by which the phone app tells which files of a build it has to fetch, and whether they came whole.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BuildFiles, FileMark } from '../client/phone/code/snapshot-plan.ts';

/** What the page runs from, without the published data beside it. */
const IN_APP = /^(index\.html|manifest\.webmanifest|(js|vendor|icons)\/.+)$/;

/** `names` are the build's files as they lie in `folder`. */
export function appFiles(folder: string, names: readonly string[]): BuildFiles {
  const marks = names
    .filter((name) => IN_APP.test(name))
    .sort()
    .map((name) => [name, markOf(readFileSync(join(folder, name)))] as const);
  return Object.fromEntries(marks);
}

export const markOf = (bytes: Buffer): FileMark => [
  createHash('sha256').update(bytes).digest('hex'),
  bytes.length,
];
