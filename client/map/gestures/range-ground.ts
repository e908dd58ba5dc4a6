// Where the ground of a terrain release lies, and where only the coarse relief of the whole range does.
import type { Frame } from '../../geo/frame.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { Region } from '../../geo/regions.ts';
import type { CoverageQuestions } from '../../merc/release/coverage.ts';
import type { AppState } from '../app-state.ts';

type Piece = CoverageQuestions['rects'][number];

function cornersOf(frame: Frame, { w, s, e, n }: Piece): WorldCorners {
  const [west, north] = frame.toWorld(w, n);
  const [east, south] = frame.toWorld(e, s);
  return [west, north, east, south];
}

/** The release also holds the ground of other ranges. */
const piecesOf = ({ has }: Pick<Region, 'has'>, { rects }: Pick<CoverageQuestions, 'rects'>) =>
  rects.filter(({ w, e }) => has((w + e) / 2));

/** All of it in one box. Null when the release has none for the range. */
export function groundBox(
  frame: Frame,
  region: Pick<Region, 'has'>,
  cov: Pick<CoverageQuestions, 'rects'>,
): WorldCorners | null {
  const own = piecesOf(region, cov);
  if (!own.length) return null;
  return cornersOf(frame, {
    w: Math.min(...own.map(({ w }) => w)),
    s: Math.min(...own.map(({ s }) => s)),
    e: Math.max(...own.map(({ e }) => e)),
    n: Math.max(...own.map(({ n }) => n)),
  });
}

/** Its largest piece without gaps. */
export function mainGround(
  frame: Frame,
  region: Pick<Region, 'has'>,
  cov: Pick<CoverageQuestions, 'rects'>,
): WorldCorners | null {
  const size = ({ w, s, e, n }: Piece) => (e - w) * (n - s);
  const [largest] = piecesOf(region, cov).toSorted((a, b) => size(b) - size(a));
  return largest ? cornersOf(frame, largest) : null;
}

/**
 * Nothing but the coarse relief of the whole range is drawn there, or the globe. False until the release tells;
 * what is still loading lies on the ground.
 */
export function isBeyondGround(
  { frame, merc }: Pick<AppState, 'frame' | 'merc'>,
  x: number,
  z: number,
): boolean {
  if (!frame || !merc?.cov) return false;
  const [lon, lat] = frame.toGeo(x, z);
  return !merc.cov.rects.some(({ w, s, e, n }) => lon >= w && lon <= e && lat >= s && lat <= n);
}
