// Our own depth at one point or several, day by day, for the weather charts.
import { pairRow } from '../forecast/calendar.ts';
import type { DayRow } from '../forecast/records.ts';
import { cellOf } from '../geo/frame.ts';
import { median } from '../weather/series.ts';
import { createCellReader } from './cell-reader.ts';
import type { SpotHost } from './host.ts';
import { fieldAtUV, type GroundPoint, shareOf, valueAt } from './spot-reading.ts';

/** So many of several points must have a depth for a day to have one. */
const LEAST_SHARE = 0.25;

export interface DepthSeries {
  /** Metres on the calendar's day `i`, NaN where the forecast gives none. */
  spotDepthOn(i: number, hit: GroundPoint): Promise<number>;
  /** Centimetres on each day; points are in degrees. */
  depthSeries(
    points: readonly (readonly [lon: number, lat: number])[],
    days: readonly string[],
  ): Promise<number[]>;
}

export function createDepthSeries({
  S,
  env,
  loadField,
}: Pick<SpotHost, 'S' | 'env' | 'loadField'>): DepthSeries {
  // A chart takes the other product's depth rather than none.
  const loadIndex: typeof env.loadIndex = (...which) => env.loadIndex(...which).catch(() => null);
  const readCell = createCellReader({ env: { loadIndex }, loadField });

  async function depthAt(row: DayRow | undefined, hit: GroundPoint): Promise<number> {
    const { ts } = S;
    if (!row?.any || !ts) return Number.NaN;
    const cell = cellOf(...ts.frame.toGeo(hit.x, hit.z));
    const { u, v } = shareOf(hit, ts.rect(cell));
    const snow = await readCell(row, cell, valueAt(S, hit)?.product).catch(() => null);
    return S.ts === ts ? fieldAtUV(snow?.field, u, v) : Number.NaN;
  }

  /**
   * Stations correct a day some hours after it is published. Until then the whole series is the plain
   * forecast: from one to the other, the snow would seem to grow or melt overnight.
   */
  function rowsOf(days: readonly string[]): (DayRow | undefined)[] {
    const rows = days.map((iso) => S.rows.find(({ date }) => date === iso));
    const plain = rows.find((row) => row?.fine && !row.fine.root);
    return plain ? rows.map((row) => pairRow(row, plain)) : rows;
  }

  async function depthOn(row: DayRow | undefined, hits: readonly GroundPoint[]): Promise<number> {
    const depths = await Promise.all(hits.map((hit) => depthAt(row, hit)));
    const found = depths.filter(Number.isFinite);
    const enough = Math.max(1, LEAST_SHARE * hits.length);
    return found.length >= enough ? 100 * median(found) : Number.NaN;
  }

  return {
    spotDepthOn: (i, hit) => depthAt(S.rows[i], hit),

    async depthSeries(points, days) {
      const { frame } = S;
      const hits = points.flatMap(([lon, lat]) => {
        if (!frame) return [];
        const [x, z] = frame.toWorld(lon, lat);
        return [{ x, z }];
      });
      const depths: number[] = [];
      for (const row of rowsOf(days)) depths.push(await depthOn(row, hits));
      return depths;
    },
  };
}
