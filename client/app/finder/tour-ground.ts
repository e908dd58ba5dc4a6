// The ground under a tour's line, for whoever asks what it meets on its way.
import type { LineSamples } from '../../bulletins/danger/line-danger.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { createRouteTerrain, type RouteTerrainParts } from '../../route/terrain/route-terrain.ts';

/** No region and no height is passed by unseen. */
const STEP_M = 50;

/**
 * Reads heights 30 m apart, a tenth of a megabyte for each of the few cells under a tour, and not the finest ones,
 * which would take several. Rejects when any of them cannot be had for now: heights tell which danger holds.
 */
export async function groundUnder(
  ways: readonly (readonly LonLat[])[],
  parts: Pick<RouteTerrainParts, 'ts' | 'after'>,
): Promise<LineSamples> {
  const points = ways.flatMap((way) => {
    const line = densifyPoints(way, STEP_M);
    return Array.from(line.lon, (lon, i): LonLat => [lon, line.lat[i] as number]);
  });
  const terrain = createRouteTerrain(parts);
  const isWhole = await terrain.ensure([], points);
  if (!isWhole) throw new Error('heights are missing under the tour');
  const ground = points.map((at) => terrain.sampleAt(...at));
  return {
    lon: points.map(([lon]) => lon),
    lat: points.map(([, lat]) => lat),
    h: ground.map(({ h }) => h),
    aspect: ground.map(({ aspect_deg }) => aspect_deg),
  };
}
