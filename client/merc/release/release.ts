// Reads the terrain release in force: a small pointer names it, and vouches for its coverage file.
import { isRecord } from '../../core/foreign-json.ts';
import { fetchBytes, fetchJSON } from '../../core/net/fetches.ts';
import { sha256Hex } from '../../core/sha256.ts';
import { PHONE_SCHEME } from '../../core/site.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import { address, type CoverageFile, MercCoverage } from './merc-coverage.ts';
import {
  type HeightCodec,
  isManifest,
  isWhole,
  type MercReleaseManifest,
} from './release-manifest.ts';

export interface MercRelease {
  readonly heightRoot: string;
  readonly heightCodec: HeightCodec;
  readonly cov: MercCoverage;
  readonly manifest: MercReleaseManifest;
}

/**
 * Where the square Web Mercator world ends, north and south.
 */
const LARGEST_LAT = 85.051129;
const BASE_Z = 13;
const FINE_Z = 16;

/**
 * West, south, east, north in degrees. The strict comparisons refuse empty boxes such as [6, 45,
 * 6, 47], and also a box that crosses the date line, where west exceeds east.
 */
function isRegion(value: unknown): value is GeoBox {
  if (!Array.isArray(value) || value.length !== 4 || !value.every(Number.isFinite)) return false;
  const [w, s, e, n] = value;
  return w >= -180 && e <= 180 && s >= -LARGEST_LAT && n <= LARGEST_LAT && w < e && s < n;
}

/** "x_y" of a tile of a level. */
function isAddress(text: string, z: number): boolean {
  const numbers = /^(\d+)_(\d+)$/.exec(text)?.slice(1).map(Number);
  // At level 13 both numbers must be within 0 to 8191. Text of another shape gives no numbers and
  // counts as false.
  return numbers?.every((each) => isWhole(each, 0, 2 ** z - 1)) ?? false;
}

/**
 * An empty record passes: a release may list no such tiles.
 */
const areLevels = (value: unknown, z: number, from: number, to: number) =>
  isRecord(value) &&
  Object.entries(value).every(([key, level]) => isAddress(key, z) && isWhole(level, from, to));

/**
 * Checks everything before the coverage object is built, because its constructor destructures the
 * file without checks of its own. Any unsound part throws, so that a release is taken whole or not
 * at all.
 */
function readCoverage(file: unknown): MercCoverage {
  const { regions, coverage } = isRecord(file) ? file : {};
  const isSound =
    isRecord(regions) &&
    Object.keys(regions).length > 0 &&
    Object.values(regions).every(isRegion) &&
    isRecord(coverage) &&
    coverage.z === BASE_Z &&
    coverage.fine_maxz === FINE_Z &&
    Array.isArray(coverage.tiles) &&
    coverage.tiles.every(
      (pair) =>
        Array.isArray(pair) &&
        pair.length === 2 &&
        pair.every((each) => isWhole(each, 0, 2 ** BASE_Z - 1)),
    );
  if (!isSound) throw new Error('invalid Mercator coverage');
  const { fine, fine2 } = coverage;
  if (fine !== undefined && !areLevels(fine, BASE_Z, BASE_Z, FINE_Z)) {
    throw new Error('invalid Mercator fine coverage');
  }
  if (fine2 !== undefined) {
    // Anything but a record leaves `deepest` undefined; `isFine` is then false and the levels are
    // not looked at.
    const { z16_maxz: deepest, tiles } = isRecord(fine2) ? fine2 : {};
    const isFine = isWhole(deepest, FINE_Z + 1, FINE_Z + 2);
    if (!isFine || !areLevels(tiles, FINE_Z, FINE_Z + 1, deepest)) {
      throw new Error('invalid Mercator centimetre coverage');
    }
  }
  const cov = new MercCoverage(file as CoverageFile);
  // Levels beyond 16 need heights at 16 above them. Each key is shifted by three levels,
  // "34840_23050" to "4355_2881", and that base tile must reach 16. An entry in `fine` goes before
  // `tiles`, so a 15 there fails even for a listed tile.
  for (const key of cov.fine2.keys()) {
    const [x, y] = key.split('_').map((each) => Number(each) >> (FINE_Z - BASE_Z));
    if (cov.limitUnder(address(x, y)) < FINE_Z) {
      throw new Error('Mercator centimetre coverage is missing its z16 parent');
    }
  }
  return cov;
}

/** Its own network route writes JSON anew, so that bytes cannot match. */
function isPhoneShell(): boolean {
  // Outside a browser these globals may be absent, hence the optional chaining.
  const { location, document } = globalThis;
  const isOwnPage = location?.protocol === PHONE_SCHEME || location?.hostname === 'localhost';
  return isOwnPage && document?.documentElement.classList.contains('native') === true;
}

export async function loadMercRelease(root: string, signal?: AbortSignal): Promise<MercRelease> {
  // The pointer keeps its address while its content changes from release to release, so a cached
  // copy has to be revalidated before use.
  const manifest = await fetchJSON(`${root}/manifest.json`, 'terrain', {
    cache: 'no-cache',
    signal,
  });
  // Must come before the folder is formed, since the version becomes part of the address; one like
  // "../x" is refused here.
  if (!isManifest(manifest)) throw new Error('invalid or incomplete Mercator release manifest');
  const folder = `${root}/${manifest.version}`;
  const bytes = await fetchBytes(`${folder}/coverage.json`, 'terrain', { signal });
  // The digest covers the bytes as received, so it is taken before decoding: the same JSON with
  // other spacing would not match.
  if ((await sha256Hex(bytes)) !== manifest.coverageSha256) {
    if (!isPhoneShell()) throw new Error('Mercator coverage does not match the release manifest');
    console.warn(
      'merc coverage: skipped the byte SHA-256 (the native HTTP route re-encodes application/json); verified structurally',
    );
  }
  // The coverage is parsed only now, after the digest, and its structure is checked in either
  // case; a failure there rejects the whole load.
  return {
    heightRoot: manifest.standinTiles === true ? root : folder,
    heightCodec: manifest.codec,
    cov: readCoverage(JSON.parse(new TextDecoder().decode(bytes))),
    manifest,
  };
}
