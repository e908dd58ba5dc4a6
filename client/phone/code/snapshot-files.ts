// Brings the files of a newer build into its folder, each as the build's list says or none at all.
import type { BuildFiles, SnapshotPlan } from './snapshot-plan.ts';
import { verifyFileHash } from './snapshot-plan.ts';

const AT_ONCE = 4;

export interface SnapshotSources {
  /** From the running build. */
  copy(path: string): Promise<Response>;
  download(path: string): Promise<Response>;
  write(path: string, bytes: Uint8Array): Promise<unknown>;
}

async function bytesOf(answer: Response, name: string): Promise<Uint8Array<ArrayBuffer>> {
  if (!answer.ok) throw new Error(`${name} HTTP ${answer.status}`);
  return new Uint8Array(await answer.arrayBuffer());
}

/** Fails with the first file that can't be had, and only after all that was under way has ended. */
export async function bringFiles(
  { toCopy, toDownload }: SnapshotPlan,
  files: BuildFiles,
  { copy, download, write }: SnapshotSources,
): Promise<void> {
  const fromSite = async (path: string) => bytesOf(await download(path), `remote ${path}`);
  const fromHere = async (path: string) => bytesOf(await copy(path), `local copy ${path}`);

  async function bring({ path, isHere }: { path: string; isHere: boolean }): Promise<void> {
    const [sha, size] = files[path]!;
    let bytes = await (isHere ? fromHere(path) : fromSite(path));
    let verdict = await verifyFileHash(bytes, sha, size);
    if (!verdict.ok && isHere) {
      bytes = await fromSite(path);
      verdict = await verifyFileHash(bytes, sha, size);
    }
    if (!verdict.ok) throw new Error(`${path}: ${verdict.reason}`);
    await write(path, bytes);
  }

  const waiting = [
    ...toCopy.map((path) => ({ path, isHere: true })),
    ...toDownload.map((path) => ({ path, isHere: false })),
  ];
  let failure: unknown;
  async function work(): Promise<void> {
    for (let next = waiting.shift(); next && !failure; next = waiting.shift()) {
      await bring(next).catch((error) => {
        failure ??= error;
      });
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  if (failure) throw failure;
}
