// A terrain release, for tests.
import { sha256Hex } from '../core/sha256.ts';
import { HEIGHT_CODEC } from '../merc/release/release-manifest.ts';

export const POINTER = 'terrain/merc/manifest.json';
export const COVERAGE = JSON.stringify({ regions: { alps: [] }, coverage: { z: 13, tiles: [] } });

const coverageSha256 = await sha256Hex(new TextEncoder().encode(COVERAGE));

export const releaseFolder = (digit: string) => `terrain/merc/v-${digit.repeat(64)}`;

/** Its files by their addresses. `digit` tells releases apart, a higher one the newer. */
export function release(digit: string, coverage = COVERAGE): Record<string, string> {
  const pointer = {
    schema: 1,
    generated: `2027-01-1${digit}T00:00:00Z`,
    complete: true,
    version: `v-${digit.repeat(64)}`,
    tiles: 9,
    codec: HEIGHT_CODEC,
    coverageSha256,
  };
  return {
    [POINTER]: JSON.stringify(pointer),
    [`${releaseFolder(digit)}/coverage.json`]: coverage,
  };
}
