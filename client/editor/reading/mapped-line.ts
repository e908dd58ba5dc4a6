// Lifts, runs and roads beside the paint, and how far each sample of it lies from them.
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { nearestShare } from '../../geo/segment.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { lineOf, pointAt } from '../../route/line/polyline.ts';
import type { ClaimedLine } from '../../route/strokes/claim-run.ts';
import type { PaintedCorridor } from '../../route/strokes/corridor.ts';
import { SNAP_M } from '../legs/leg-writer.ts';
import type { NearRoad } from '../legs/roads-near.ts';

export type Mapped =
  | { readonly type: 'lift' | 'run'; readonly feature: LineFeature }
  | { readonly type: 'road'; readonly feature: NearRoad };

export interface MappedLine extends ClaimedLine {
  readonly mapped: Mapped;
  readonly line: readonly LonLat[];
  /** Metres to each of its points, and in all. */
  readonly metres: readonly number[];
  readonly L: number;
  /** For each sample: metres to the line, infinite far from it, and along it to the nearest place. */
  readonly d: Float64Array;
  readonly pos: Float64Array;
}

export const nameOf = ({ mapped }: MappedLine): string => mapped.feature.name;

/** The place on the line nearest to a sample. */
export const placeOf = ({ line, metres, pos }: MappedLine, i: number): LonLat =>
  pointAt(line, metres, pos[i]);

/** Degrees around the paint in which lines are looked for. */
const NEAR = { lon: 0.02, lat: 0.015 };

export interface DegreeBox {
  west: number;
  south: number;
  east: number;
  north: number;
}

function boxAround(
  { lon, lat }: { readonly lon: ArrayLike<number>; readonly lat: ArrayLike<number> },
  padLon = 0,
  padLat = 0,
): DegreeBox {
  const box = { west: Infinity, south: Infinity, east: -Infinity, north: -Infinity };
  for (let i = 0; i < lon.length; i++) {
    box.west = Math.min(box.west, lon[i] - padLon);
    box.east = Math.max(box.east, lon[i] + padLon);
    box.south = Math.min(box.south, lat[i] - padLat);
    box.north = Math.max(box.north, lat[i] + padLat);
  }
  return box;
}

const boxes = new WeakMap<object, DegreeBox>();

/** Whether a line of the map may have to do with the paint. */
export function isNearPaint(
  feature: LineFeature,
  { lon, lat }: PaintedCorridor,
  around: DegreeBox,
): boolean {
  const box = boxes.get(feature) ?? boxAround(feature);
  boxes.set(feature, box);
  const isApart =
    box.east < around.west ||
    box.west > around.east ||
    box.north < around.south ||
    box.south > around.north;
  if (isApart) return false;
  return feature.lon.some((x, k) =>
    lon.some(
      (each, i) => Math.abs(each - x) <= NEAR.lon && Math.abs(lat[i] - feature.lat[k]) <= NEAR.lat,
    ),
  );
}

export const paintBox = (corridor: PaintedCorridor) => boxAround(corridor, NEAR.lon, NEAR.lat);

/** So many metres beside the paint, by the brush's radius, the route still gets onto a line. */
export const reachM = (radius: number) => Math.max(SNAP_M, 2.5 * radius);

export function measureLine(mapped: Mapped, corridor: PaintedCorridor): MappedLine {
  const { feature } = mapped;
  const line = lineOf(feature);
  const metres = metresAlong(line);
  const { n, lon, lat, rad } = corridor;
  const d = new Float64Array(n).fill(Infinity);
  const pos = new Float64Array(n).fill(Number.NaN);
  // Metres on a flat map around the line's first point.
  const eastM = metresPerLon(line[0][1]);
  const x = line.map((at) => at[0] * eastM);
  const y = line.map((at) => at[1] * METRES_PER_DEGREE);
  const box = boxAround({ lon: x, lat: y });
  for (let i = 0; i < n; i++) {
    const px = lon[i] * eastM;
    const py = lat[i] * METRES_PER_DEGREE;
    const reach = reachM(rad[i]);
    const isFar =
      px < box.west - reach ||
      px > box.east + reach ||
      py < box.south - reach ||
      py > box.north + reach;
    if (isFar) continue;
    let nearest = Infinity;
    for (let k = 1; k < x.length; k++) {
      const t = nearestShare(px, py, x[k - 1], y[k - 1], x[k], y[k]);
      const offX = px - x[k - 1] - t * (x[k] - x[k - 1]);
      const offY = py - y[k - 1] - t * (y[k] - y[k - 1]);
      const square = offX * offX + offY * offY;
      if (square >= nearest) continue;
      nearest = square;
      pos[i] = metres[k - 1] + t * (metres[k] - metres[k - 1]);
    }
    d[i] = Math.sqrt(nearest);
  }
  return {
    f: { type: mapped.type, id: feature.id },
    mapped,
    line,
    metres,
    L: metres[metres.length - 1],
    d,
    pos,
  };
}
