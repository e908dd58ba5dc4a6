// Reads the forecast of mobile coverage for a cell. Whatever fails there is no data: it never holds
// the regions back.
import {
  byteAt,
  type CoverageIndex,
  type CoverageIndexFile,
  decodeRle,
  pixelOf,
  prepareIndex,
} from '../../core/mobile-coverage/tiles.ts';
import { getJSON } from '../../core/net/netcache.ts';

const READ_MS = 10_000;
const RETRY_MS = 60_000;

export type CoverageAt = (lon: number, lat: number) => number;

const NO_COVERAGE: CoverageAt = () => 0;

interface IndexRead {
  readonly prefix: string;
  readonly index: Promise<CoverageIndex | null>;
  /** When it failed; 0 for not yet. */
  failedMs: number;
}

export function createCoverageReader(
  request: typeof fetch,
  nowMs: () => number,
): (prefix: string | null, w: number, s: number) => Promise<CoverageAt> {
  let read: IndexRead | undefined;
  /** When a tile last kept its cell waiting in vain. */
  let stalledMs = Number.NEGATIVE_INFINITY;

  function indexOf(prefix: string): Promise<CoverageIndex | null> {
    const isOld = read && read.failedMs > 0 && nowMs() - read.failedMs > RETRY_MS;
    if (read && read.prefix === prefix && !isOld) return read.index;
    const index = getJSON(`${prefix}index.json`, { timeout: READ_MS, fetcher: request }).then(
      ({ json }) => prepareIndex(json as CoverageIndexFile),
    );
    const started: IndexRead = {
      prefix,
      index: index.catch(() => {
        started.failedMs = nowMs();
        return null;
      }),
      failedMs: 0,
    };
    read = started;
    return started.index;
  }

  async function readTile(url: string): Promise<Uint8Array | null> {
    try {
      const answer = await request(url, { signal: AbortSignal.timeout(READ_MS) });
      return answer.ok ? decodeRle(new Uint8Array(await answer.arrayBuffer())) : null;
    } catch (error) {
      if ((error as Error).name === 'TimeoutError') stalledMs = nowMs();
      return null;
    }
  }

  /** For the cell of 0.1 degrees whose south-west corner is given. */
  return async (prefix, w, s) => {
    if (!prefix) return NO_COVERAGE;
    const index = await indexOf(prefix);
    if (!index) return NO_COVERAGE;
    const { key } = pixelOf(w + 0.05, s + 0.05);
    // One that does not answer must not hold up the danger colours of every cell.
    const isAsked = index.tiles.has(key) && nowMs() - stalledMs > RETRY_MS;
    const cells = isAsked ? await readTile(`${prefix}${index.dir}/${key}.bin`) : null;
    const tiles = new Map(cells && [[key, cells]]);
    return (lon, lat) => byteAt(index, tiles, lon, lat) ?? 0;
  };
}
