// A tour as one skis it: the ground under its way up and down, step by step.
import { indexRegions, regionAt } from '../../client/bulletins/danger/region-index.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { REGIONS } from '../bulletins/regions.ts';
import { readShapes } from '../ground-shape.ts';
import { type Place, placeOf } from '../snow/snow-cover.ts';
import type { Ground } from '../stage.ts';
import { metresBetween, resample } from '../ways/smooth.ts';

export const STEP_M = 40;
const DETAIL_M = 60;

export interface Spot extends Place {
  /** The warning region that it lies in. */
  readonly region: string | undefined;
  /** From the horizontal. */
  readonly slopeDeg: number;
  /** Which way the slope looks: 0 to 7 from north clockwise. */
  readonly octant: number;
}

export interface Profile {
  /** From the start to the top, and from there down. */
  readonly up: readonly Spot[];
  readonly down: readonly Spot[];
}

export const regions = indexRegions(REGIONS);

/** `line` may end at the top: then one skis down where one came up. */
export function readProfile(ground: Ground, line: readonly LonLat[], top: LonLat): Profile {
  const points = resample(line, STEP_M);
  const [lons, lats] = [points.map(([lon]) => lon), points.map(([, lat]) => lat)];
  const box = { w: Math.min(...lons), s: Math.min(...lats) };
  const shapeAt = readShapes(
    ground,
    { ...box, e: Math.max(...lons), n: Math.max(...lats) },
    DETAIL_M,
  );
  const spots = points.map(([lon, lat]): Spot => {
    const shape = shapeAt(lon, lat);
    const { east, north } = shape;
    const eighth = Math.round((Math.atan2(-east, -north) / Math.PI) * 4);
    const slopeDeg = (Math.atan(Math.hypot(east, north)) * 180) / Math.PI;
    const region = regionAt(regions, lon, lat)?.id;
    return { region, ...placeOf(shape, lon, lat), slopeDeg, octant: (eighth + 8) % 8 };
  });
  const awayM = points.map((point) => metresBetween(point, top));
  const summit = awayM.lastIndexOf(Math.min(...awayM));
  const up = spots.slice(0, summit + 1);
  const down = spots.slice(summit);
  return { up, down: down.length > up.length / 4 ? down : up.toReversed() };
}
