// Which files of a newer build of the page have to be fetched, and whether a file is what the build's list says.
import { isRecord } from '../../core/foreign-json.ts';
import { sha256Hex } from '../../core/sha256.ts';

/** SHA-256 in small hexadecimal digits, and bytes. */
export type FileMark = readonly [sha: string, bytes: number];

/** By path from the page's folder. */
export type BuildFiles = Readonly<Record<string, FileMark>>;

/** Paths in the order of the newer build's list. */
export interface SnapshotPlan {
  /** The running build has the same. */
  readonly toCopy: readonly string[];
  readonly toDownload: readonly string[];
  readonly totalBytes: number;
  readonly downloadBytes: number;
}

export type FileVerdict =
  | { readonly ok: true; readonly actualSha: string; readonly actualBytes: number }
  | { readonly ok: false; readonly reason: string };

const PAGE = 'index.html';

/** The path itself; fails for one that could lead out of the build's folder. */
export function safeSnapPath(rel: unknown): string {
  const isSafe =
    typeof rel === 'string' &&
    !rel.includes('\\') &&
    rel.split('/').every((part) => part !== '' && part !== '.' && part !== '..');
  if (!isSafe) throw new Error(`unsafe snapshot path: ${rel}`);
  return rel;
}

function isMark(value: unknown): value is FileMark {
  if (!Array.isArray(value)) return false;
  const [sha, bytes] = value;
  return /^[0-9a-f]{64}$/.test(sha) && Number.isFinite(bytes) && bytes >= 0;
}

export function planSnapshotUpdate(remoteFiles: unknown, localFiles: unknown = {}): SnapshotPlan {
  if (!isRecord(remoteFiles) || !Array.isArray(remoteFiles[PAGE])) {
    throw new Error(`app-files.json missing ${PAGE}`);
  }
  const local = isRecord(localFiles) ? localFiles : {};
  const toCopy: string[] = [];
  const toDownload: string[] = [];
  let totalBytes = 0;
  let downloadBytes = 0;
  for (const [path, mark] of Object.entries(remoteFiles)) {
    safeSnapPath(path);
    if (!isMark(mark)) throw new Error(`invalid manifest entry for ${path}`);
    const [sha, bytes] = mark;
    const own = local[path];
    const isSame = isMark(own) && own[0] === sha && own[1] === bytes;
    totalBytes += bytes;
    if (isSame) toCopy.push(path);
    else {
      toDownload.push(path);
      downloadBytes += bytes;
    }
  }
  return { toCopy, toDownload, totalBytes, downloadBytes };
}

export async function verifyFileHash(
  bytes: Uint8Array<ArrayBuffer>,
  expectedSha: string,
  expectedBytes?: number,
): Promise<FileVerdict> {
  const actualBytes = bytes.length;
  if (expectedBytes !== undefined && actualBytes !== expectedBytes) {
    return { ok: false, reason: `size ${actualBytes} != ${expectedBytes}` };
  }
  const actualSha = await sha256Hex(bytes);
  if (actualSha === expectedSha) return { ok: true, actualSha, actualBytes };
  const short = (sha: string) => sha.slice(0, 12);
  return { ok: false, reason: `sha256 ${short(actualSha)} != ${short(expectedSha)}` };
}

export const snapshotsToDelete = (
  existingNames: readonly string[],
  keepIds: readonly (string | null)[],
): string[] => existingNames.filter((name) => name && !keepIds.includes(name));
