// One tile of heights: reading it, and holding it against what the release says of its tiles.
import type { JobTag } from '../../core/net/job-tag.ts';
import { heightGrid } from '../../core/raster/height-grid.ts';
import type { StackedHeights } from '../../core/raster/height-stack.ts';
import type { NqRequest, SheetRequest } from '../../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import { gridResM, SAMPLES, sourceResM, type Tile, tileBounds } from '../../geo/mercator.ts';
import { roundRes } from '../../ground/readouts/terrain-note.ts';
import type { HeightCodec } from '../release/release-manifest.ts';
import type { DecodedHeights } from './heights-entry.ts';

const ROOT = './terrain/merc';
const FARTHEST_M = 65_535;
const ILL_FORMED = 'invalid NQ height dimensions or frames';

type HeightRaster = Omit<NqDecodeResult, 'stats' | 'decodeMs' | 'bytes'> & {
  readonly bytes?: number;
};

function agrees(scale: number, offset: number, z: number, codec: HeightCodec): boolean {
  const { dmThrough, dmScale, dmOffset, cmScale } = codec;
  if (Math.abs(offset) > FARTHEST_M) return false;
  if (z <= dmThrough) return scale === dmScale && offset === dmOffset;
  const steps = Math.round(scale / cmScale);
  const isStep = steps >= 1 && steps <= Math.max(1, Math.round(dmScale / cmScale));
  const cm = 100 * offset;
  return (
    isStep && Math.abs(scale - steps * cmScale) <= 1e-12 && Math.abs(cm - Math.round(cm)) <= 1e-6
  );
}

type Held = Pick<HeightRaster, 'w' | 'h' | 'bits' | 'scale' | 'offset'>;

function check({ w, h, bits, scale, offset }: Held, z: number, codec?: HeightCodec): void {
  if (w !== SAMPLES || h !== SAMPLES || bits !== 16) throw new Error(ILL_FORMED);
  if (!(scale > 0 && Number.isFinite(scale) && Number.isFinite(offset))) {
    throw new Error(`invalid NQ scale/offset: ${scale}, ${offset}`);
  }
  if (codec && !agrees(scale, offset, z, codec)) {
    throw new Error(`NQ height scale/offset disagrees with Mercator manifest at z${z}`);
  }
}

export function decodeHeightsNQ(
  raster: HeightRaster,
  z: number,
  codec?: HeightCodec,
): DecodedHeights {
  const { w, frames, scale, offset, grid, bytes = 0 } = raster;
  const count = SAMPLES * SAMPLES;
  const isWhole =
    frames.length === 2 &&
    frames.every((frame) => frame instanceof Uint16Array && frame.length === count);
  if (!isWhole) throw new Error(ILL_FORMED);
  check(raster, z, codec);
  const { metres, water, pairs, lowestM, highestM } = grid ?? heightGrid({ frames, scale, offset });
  return {
    N: w - 1,
    h: metres,
    water,
    codes: frames[0] as Uint16Array,
    pairs,
    zmin: lowestM,
    zmax: highestM,
    scale,
    offset,
    bytes,
  };
}

/** `loadHeights` of the decode pool. */
export type MetresRead = (url: string, request: SheetRequest) => Promise<StackedHeights>;

export interface HeightsRead<Result> {
  /** `load` of the decode pool. */
  readonly read: (url: string, request: NqRequest) => Promise<HeightRaster>;
  readonly alive?: () => boolean;
  readonly tag?: JobTag;
  readonly codec?: HeightCodec;
  /** Is handed the decoding, to do it in a frame's share of time. */
  readonly prepare?: (decode: () => DecodedHeights) => Promise<Result>;
  readonly onStart?: () => void;
  readonly asksAgain?: boolean;
  readonly silent?: boolean;
}

type Place = readonly [root: string | undefined, ...tile: Tile];

/** `read` gets the tile's address, and what to tell of its download. Null where the release has no such tile. */
async function readTile<Value>(
  [root, z, x, y]: Place,
  read: (url: string, label: string) => Promise<Value>,
): Promise<Value | null> {
  const { n, s } = tileBounds(z, x, y);
  const spacing = roundRes(sourceResM(z, gridResM(z, (n + s) / 2)));
  const url = `${(root ?? ROOT).replace(/\/+$/, '')}/${z}/${x}/${y}.nq.gz`;
  try {
    return await read(url, `${spacing} m terrain`);
  } catch (error) {
    const { status, message } = error as { status?: number; message: string };
    if (status === 404 || /^404\b/.test(message)) return null;
    throw error;
  }
}

/** Null where the release has no such tile. */
export async function loadHeights<Result = DecodedHeights>(
  root: string | undefined,
  z: number,
  x: number,
  y: number,
  { read, codec, prepare, ...request }: HeightsRead<Result>,
): Promise<Result | DecodedHeights | null> {
  const raster = await readTile([root, z, x, y], (url, label) =>
    read(url, { ...request, out: 'codes', grid: true, label, lane: 'merc' }),
  );
  if (!raster) return null;
  const decode = () => decodeHeightsNQ(raster, z, codec);
  return prepare ? prepare(decode) : decode();
}

/** The same for metres alone. */
export async function loadMetres(
  root: string | undefined,
  z: number,
  x: number,
  y: number,
  { read, codec }: { readonly read: MetresRead; readonly codec?: HeightCodec },
): Promise<Float32Array | null> {
  const heights = await readTile([root, z, x, y], (url, label) =>
    read(url, { label, tag: { what: 'route' } }),
  );
  if (!heights) return null;
  check(heights, z, codec);
  return heights.metres;
}
