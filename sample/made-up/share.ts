// Lets two folders have the same files, which take room once.
import {
  copyFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';

/**
 * What is there already stays. Files are only ever replaced, never written into, so neither folder can change the
 * other's. `edit` rewrites their paths, and what the lists among them say.
 */
export function share(from: string, to: string, edit = (text: string) => text): void {
  for (const entry of readdirSync(from, { recursive: true, withFileTypes: true })) {
    const source = join(entry.parentPath, entry.name);
    const target = join(to, edit(relative(from, source)));
    if (!entry.isFile() || existsSync(target)) continue;
    mkdirSync(dirname(target), { recursive: true });
    if (entry.name.endsWith('.json')) writeFileSync(target, edit(readFileSync(source, 'utf8')));
    else link(source, target);
  }
}

function link(source: string, target: string): void {
  try {
    linkSync(source, target);
  } catch {
    copyFileSync(source, target); // some disks know no links
  }
}
