// One tile out of a file that holds all tiles of a level.
import { gunzip, isGzip } from '../../core/net/gunzip.ts';
import { decodeNq1 } from '../../core/raster/nq1.ts';
import { FIELD_SIZE } from '../node-fields.ts';

export type Halves = Uint16Array<ArrayBuffer>;

/** Inflated; no tile can be larger. */
const MOST_BYTES = 2 ** 17;

export async function fetchPackedTile(
  url: string,
  offset: number,
  length: number,
  fetchImpl: typeof fetch = fetch,
): Promise<Halves> {
  if (!Number.isSafeInteger(offset) || !Number.isSafeInteger(length) || offset < 0 || length < 1) {
    throw new Error('invalid packed tile range');
  }
  const end = offset + length - 1;
  const answer = await fetchImpl(url, {
    headers: { Range: `bytes=${offset}-${end}` },
    mode: 'cors',
    credentials: 'omit',
  });
  if (answer.status !== 206) {
    throw new Error(`range request returned ${answer.status}, expected 206`);
  }
  const range = answer.headers.get('Content-Range');
  const [, from, to] = /^bytes (\d+)-(\d+)\/\d+$/.exec(range ?? '') ?? [];
  if (range !== null && (from !== `${offset}` || to !== `${end}`)) {
    throw new Error(`unexpected Content-Range: ${range}`);
  }
  const bytes = new Uint8Array(await answer.arrayBuffer());
  if (bytes.length !== length) {
    throw new Error(`range length ${bytes.length}, expected ${length}`);
  }
  const { w, h, bits, frames } = decodeNq1(
    isGzip(bytes) ? await gunzip(bytes, MOST_BYTES) : bytes,
    'half',
  );
  if (w !== FIELD_SIZE || h !== FIELD_SIZE || bits !== 16 || frames.length !== 1) {
    throw new Error('unsupported packed NQ1 tile format');
  }
  return frames[0] as Halves;
}
