// Draws the line around a ski area: so far from its lifts and runs that it holds what lies between them.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { resample, thin } from '../ways/smooth.ts';

const AWAY_M = 230;
const CELL_M = 40;
const TOLERANCE_M = 12;

interface Distances {
  readonly cols: number;
  readonly rows: number;
  /** Metres to the nearest line, at most a little more than `AWAY_M`. */
  readonly metres: Float32Array;
  placeOf(col: number, row: number): LonLat;
}

function distancesTo(lines: readonly (readonly LonLat[])[]): Distances {
  const points = lines.flatMap((line) => resample(line, CELL_M));
  const lats = points.map(([, lat]) => lat);
  const lons = points.map(([lon]) => lon);
  const stepLat = CELL_M / METRES_PER_DEGREE;
  const stepLon = stepLat / Math.cos((lats[0] * Math.PI) / 180);
  const reach = Math.ceil(AWAY_M / CELL_M) + 1;
  const west = Math.min(...lons) - (reach + 1) * stepLon;
  const south = Math.min(...lats) - (reach + 1) * stepLat;
  const cols = Math.ceil((Math.max(...lons) - west) / stepLon) + reach + 2;
  const rows = Math.ceil((Math.max(...lats) - south) / stepLat) + reach + 2;
  const metres = new Float32Array(cols * rows).fill(AWAY_M + CELL_M);
  for (const [lon, lat] of points) {
    const [x, y] = [(lon - west) / stepLon, (lat - south) / stepLat];
    for (let row = Math.floor(y) - reach; row <= y + reach; row++) {
      for (let col = Math.floor(x) - reach; col <= x + reach; col++) {
        const at = row * cols + col;
        metres[at] = Math.min(metres[at], CELL_M * Math.hypot(col - x, row - y));
      }
    }
  }
  return {
    cols,
    rows,
    metres,
    placeOf: (col, row) => [west + col * stepLon, south + row * stepLat],
  };
}

/** Corners of a cell, counter-clockwise from the south-west. */
const CORNERS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;

/** Closed rings, whose first point isn't repeated. Holes are filled. */
export function outlineOf(lines: readonly (readonly LonLat[])[]): LonLat[][] {
  const { cols, rows, metres, placeOf } = distancesTo(lines);
  /** Where the outline goes on from each point that it crosses an edge at, inside to the left. */
  const next = new Map<string, string>();
  const places = new Map<string, LonLat>();

  /** Where the outline crosses the edge between two corners. */
  function crossing(from: readonly number[], to: readonly number[]): string {
    const [[c0, r0], [c1, r1]] = from[0] + from[1] < to[0] + to[1] ? [from, to] : [to, from];
    const key = `${c0} ${r0} ${c1} ${r1}`;
    const [a, b] = [metres[r0 * cols + c0], metres[r1 * cols + c1]];
    const share = (AWAY_M - a) / (b - a);
    places.set(key, placeOf(c0 + share * (c1 - c0), r0 + share * (r1 - r0)));
    return key;
  }

  for (let row = 0; row < rows - 1; row++) {
    for (let col = 0; col < cols - 1; col++) {
      const corners = CORNERS.map(([x, y]) => [col + x, row + y]);
      const isIn = corners.map(([c, r]) => metres[r * cols + c] < AWAY_M);
      const leaving = corners.flatMap((corner, i) =>
        isIn[i] && !isIn[(i + 1) % 4] ? [crossing(corner, corners[(i + 1) % 4])] : [],
      );
      const entering = corners.flatMap((corner, i) =>
        !isIn[i] && isIn[(i + 1) % 4] ? [crossing(corner, corners[(i + 1) % 4])] : [],
      );
      // From where the border of the cell leaves the area to where it comes back.
      for (const [i, from] of leaving.entries()) next.set(from, entering[i]);
    }
  }

  const rings: LonLat[][] = [];
  for (let start = next.keys().next().value; start; start = next.keys().next().value) {
    const ring: LonLat[] = [];
    for (let at: string | undefined = start; at; ) {
      ring.push(places.get(at) as LonLat);
      const following = next.get(at);
      next.delete(at);
      at = following && next.has(following) ? following : undefined;
    }
    if (turnsLeft(ring)) rings.push(thin([...ring, ring[0]], TOLERANCE_M).slice(0, -1));
  }
  return rings;
}

/** Holes turn right. */
const turnsLeft = (ring: readonly LonLat[]) =>
  ring.reduce((sum, [x, y], i) => {
    const [x1, y1] = ring[(i + 1) % ring.length];
    return sum + (x - ring[0][0]) * (y1 - ring[0][1]) - (x1 - ring[0][0]) * (y - ring[0][1]);
  }, 0) > 0;
