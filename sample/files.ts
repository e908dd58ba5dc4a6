// Writing the world's files.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { threadId } from 'node:worker_threads';
import type { World } from './stage.ts';

export const exists = ({ folder }: World, path: string) => existsSync(join(folder, path));

/** Undefined where there is none. */
export function readBytes({ folder }: Pick<World, 'folder'>, path: string): Buffer | undefined {
  const file = join(folder, path);
  return existsSync(file) ? readFileSync(file) : undefined;
}

/** Tells the file's size. A running site may read the old file until the new one is whole. */
export function writeBytes(
  { folder }: Pick<World, 'folder'>,
  path: string,
  bytes: Uint8Array,
): number {
  const file = join(folder, path);
  const draft = join(dirname(file), `.${process.pid}-${threadId}`);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(draft, bytes);
  renameSync(draft, file);
  return bytes.length;
}

export const writeJson = (world: World, path: string, value: unknown) =>
  writeBytes(world, path, Buffer.from(JSON.stringify(value)));

export const sha256 = (...parts: (Uint8Array | string)[]) => {
  const digest = createHash('sha256');
  for (const part of parts) digest.update(part);
  return digest.digest('hex');
};
