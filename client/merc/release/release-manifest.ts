// The small file that names the terrain release in force, and what makes it a sound one. Pure.
import { isRecord } from '../../core/foreign-json.ts';

/** How heights are stored, the same in every release that this code reads. */
export const HEIGHT_CODEC = {
  format: 'NQ1',
  samples: 129,
  bits: 16,
  /** Height codes and water. */
  frames: 2,
  nodata: 0,
  /** Down to this level a code is a decimetre; below, centimetres from an offset of the tile's own. */
  dmThrough: 16,
  dmScale: 0.1,
  dmOffset: 0.1,
  cmScale: 0.01,
  cmOffset: 'per-tile',
} as const;

export type HeightCodec = typeof HEIGHT_CODEC;

export interface MercReleaseManifest {
  readonly schema: 1;
  readonly complete: true;
  readonly version: string;
  readonly coverageSha256: string;
  readonly tiles: number;
  readonly codec: HeightCodec;
  /** Tiles of before releases had folders: they lie under the root. */
  readonly standinTiles?: boolean;
}

const DIGEST = /^[0-9a-f]{64}$/;

export const isWhole = (value: unknown, from: number, to: number): value is number =>
  Number.isInteger(value) && (value as number) >= from && (value as number) <= to;

export function isManifest(file: unknown): file is MercReleaseManifest {
  if (!isRecord(file) || !isRecord(file.codec)) return false;
  const { schema, complete, version, coverageSha256, tiles, codec } = file;
  return (
    schema === 1 &&
    complete === true &&
    typeof version === 'string' &&
    version.startsWith('v-') &&
    DIGEST.test(version.slice(2)) &&
    typeof coverageSha256 === 'string' &&
    DIGEST.test(coverageSha256) &&
    isWhole(tiles, 1, Number.MAX_SAFE_INTEGER) &&
    Object.entries(HEIGHT_CODEC).every(([name, value]) => codec[name] === value)
  );
}
