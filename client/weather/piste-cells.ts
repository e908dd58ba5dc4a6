// Where a ski area's runs lie, a point for each small square, so that a run counts by its length.

import { METRES_PER_DEGREE, metresPerLon } from '../geo/frame.ts';

export interface RunLine {
  readonly lon: readonly number[];
  readonly lat: readonly number[];
}

type Place = readonly [lon: number, lat: number];

/** Points every so many metres along a line, both ends included. */
export function sampleLine({ lon, lat }: RunLine, stepM = 30): Place[] {
  if (!lon.length) return [];
  const points: Place[] = [[lon[0], lat[0]]];
  let carriedM = 0;
  for (let i = 1; i < lon.length; i++) {
    const lengthM = Math.hypot(
      (lon[i] - lon[i - 1]) * metresPerLon((lat[i - 1] + lat[i]) / 2),
      (lat[i] - lat[i - 1]) * METRES_PER_DEGREE,
    );
    let s = stepM - carriedM;
    for (; s <= lengthM; s += stepM) {
      const k = s / lengthM;
      points.push([lon[i - 1] + (lon[i] - lon[i - 1]) * k, lat[i - 1] + (lat[i] - lat[i - 1]) * k]);
    }
    carriedM = lengthM - s + stepM;
  }
  const end: Place = [lon[lon.length - 1], lat[lat.length - 1]];
  const last = points[points.length - 1];
  if (last[0] !== end[0] || last[1] !== end[1]) points.push(end);
  return points;
}

export function pisteCells(
  lines: readonly RunLine[],
  { stepM = 30, cellM = 30, cap = 500 } = {},
): Place[] {
  const cells = new Map<string, Place>();
  for (const line of lines) {
    for (const point of sampleLine(line, stepM)) {
      const [lon, lat] = point;
      const row = Math.round((lat * METRES_PER_DEGREE) / cellM);
      const column = Math.round((lon * metresPerLon(lat)) / cellM);
      const key = `${row} ${column}`;
      if (!cells.has(key)) cells.set(key, point);
    }
  }
  return thinned([...cells.values()], cap);
}

/** At most so many, evenly over the list. */
export const thinned = <Item>(list: readonly Item[], cap: number): Item[] =>
  Array.from(
    { length: Math.min(cap, list.length) },
    (_, i) => list[Math.floor(i * Math.max(1, list.length / cap))],
  );
