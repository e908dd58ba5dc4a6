// One tile of heights: reading it, and holding it against what the release says of its tiles.
import type { JobTag } from '../../core/net/job-tag.ts';
import { heightGrid } from '../../core/raster/height-grid.ts';
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import { gridResM, SAMPLES, sourceResM, tileBounds } from '../../geo/mercator.ts';
import { roundRes } from '../../ground/readouts/terrain-note.ts';
import type { HeightCodec } from '../release/release-manifest.ts';
import type { DecodedHeights } from './heights-entry.ts';

const ROOT = './terrain/merc';
const FARTHEST_M = 65_535;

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

export function decodeHeightsNQ(
  { w, h, bits, frames, scale, offset, grid, bytes = 0 }: HeightRaster,
  z: number,
  codec?: HeightCodec,
): DecodedHeights {
  const count = SAMPLES * SAMPLES;
  const isWhole =
    frames.length === 2 &&
    frames.every((frame) => frame instanceof Uint16Array && frame.length === count);
  if (w !== SAMPLES || h !== SAMPLES || bits !== 16 || !isWhole) {
    throw new Error('invalid NQ height dimensions or frames');
  }
  if (!(scale > 0 && Number.isFinite(scale) && Number.isFinite(offset))) {
    throw new Error(`invalid NQ scale/offset: ${scale}, ${offset}`);
  }
  if (codec && !agrees(scale, offset, z, codec)) {
    throw new Error(`NQ height scale/offset disagrees with Mercator manifest at z${z}`);
  }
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

/** Null where the release has no such tile. */
export async function loadHeights<Result = DecodedHeights>(
  root: string | undefined,
  z: number,
  x: number,
  y: number,
  { read, codec, prepare, ...request }: HeightsRead<Result>,
): Promise<Result | DecodedHeights | null> {
  const { n, s } = tileBounds(z, x, y);
  const spacing = roundRes(sourceResM(z, gridResM(z, (n + s) / 2)));
  let raster: HeightRaster;
  try {
    raster = await read(`${(root ?? ROOT).replace(/\/+$/, '')}/${z}/${x}/${y}.nq.gz`, {
      ...request,
      out: 'codes',
      grid: true,
      label: `${spacing} m terrain`,
      lane: 'merc',
    });
  } catch (error) {
    const { status, message } = error as { status?: number; message: string };
    if (status === 404 || /^404\b/.test(message)) return null;
    throw error;
  }
  const decode = () => decodeHeightsNQ(raster, z, codec);
  return prepare ? prepare(decode) : decode();
}
