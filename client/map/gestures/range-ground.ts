// Where the drawn ground of a range lies, as one box.
import type { Frame } from '../../geo/frame.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { Region } from '../../geo/regions.ts';
import type { CoverageQuestions } from '../../merc/release/coverage.ts';
import type { AppState } from '../app-state.ts';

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

/** The release also holds the ground of other ranges. Null when it has none for this one. */
export function groundBox(
  frame: Frame,
  region: Pick<Region, 'has'>,
  { rects }: Pick<CoverageQuestions, 'rects'>,
): WorldCorners | null {
  const own = rects.filter(({ w, e }) => region.has((w + e) / 2));
  if (!own.length) return null;
  const [west, north] = frame.toWorld(
    Math.min(...own.map(({ w }) => w)),
    Math.max(...own.map(({ n }) => n)),
  );
  const [east, south] = frame.toWorld(
    Math.max(...own.map(({ e }) => e)),
    Math.min(...own.map(({ s }) => s)),
  );
  return [west, north, east, south];
}
