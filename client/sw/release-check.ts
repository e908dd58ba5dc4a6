// The terrain release in force, as the service worker lets pages have it: only together with a whole coverage
// file, or a page that reads one and not the other would have no ground.
import { isRecord } from '../core/foreign-json.ts';
import { sha256Hex } from '../core/sha256.ts';
import { isManifest } from '../merc/release/release-manifest.ts';
import type { BoundedStore } from './bounded-store.ts';

const COVERAGE_Z = 13;

function isCoverage(bytes: Uint8Array): boolean {
  const file: unknown = JSON.parse(new TextDecoder().decode(bytes));
  if (!isRecord(file) || !isRecord(file.regions) || !isRecord(file.coverage)) return false;
  const { z, tiles } = file.coverage;
  return Object.keys(file.regions).length > 0 && z === COVERAGE_Z && Array.isArray(tiles);
}

/** The pointer as it came, or 503 in place of an unsound one. Rejects without network. */
export async function readRelease(
  pointer: Response,
  pointerUrl: string,
  fields: Pick<BoundedStore, 'read' | 'put' | 'remove'>,
  read: (url: string) => Promise<Response>,
): Promise<Response> {
  const unsound = () => new Response(null, { status: 503 });
  if (!pointer.ok) return unsound();
  try {
    const manifest: unknown = await pointer.clone().json();
    if (!isManifest(manifest)) return unsound();
    const url = new URL(`${manifest.version}/coverage.json`, pointerUrl).href;
    // A browser that refuses its store must not cost the page its ground.
    const saved = await fields.read(url).catch(() => undefined);
    const answer = saved ?? (await read(url));
    if (!answer.ok) return unsound();
    const bytes = new Uint8Array(await answer.clone().arrayBuffer());
    if ((await sha256Hex(bytes)) !== manifest.coverageSha256) {
      if (saved) await fields.remove(url).catch(() => {});
      return unsound();
    }
    if (!isCoverage(bytes)) return unsound();
    if (!saved) await fields.put(url, answer).catch(() => {});
    return pointer;
  } catch (error) {
    if (error instanceof SyntaxError) return unsound();
    throw error;
  }
}
