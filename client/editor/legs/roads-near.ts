// The forest roads, farm tracks and marked paths near a line, from the files that the map draws them from.
import type { fetchJSON } from '../../core/net/fetches.ts';
import { createKeptFiles } from '../../core/net/kept-files.ts';
import { type RoadClass, roadClassInfo } from '../../extras/roads/road-class.ts';
import { decodeRoadTile, type RoadRecord } from '../../extras/roads/road-tile.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { roadCellKey } from '../../geo/overlay-tiles.ts';

/** `sac`: a path's grade from 1 to 6, 9 for one beyond, 0 for all else. */
export interface NearRoad extends RoadRecord, Pick<RoadClass, 'group' | 'sac'> {}

/** Open, and no climb for hands: a route may be put on it. */
export const isRoutable = ({ restricted, group, sac }: NearRoad): boolean =>
  !restricted && (group !== 'path' || (sac >= 1 && sac <= 3));

export interface TourRoads {
  /** Whole ways that come within so many metres of the box around the points. Never rejects. */
  near(points: readonly LonLat[], marginM?: number): Promise<readonly NearRoad[]>;
}

/** `urlOf`: where a cell's file lies. */
export function createTourRoads(
  urlOf: (cell: string) => string,
  { read, nowMs }: { readonly read: typeof fetchJSON; readonly nowMs: () => number },
): TourRoads {
  const cells = createKeptFiles({
    nowMs,
    read: async (url) =>
      decodeRoadTile(await read(url, 'roads')).map((road): NearRoad => {
        const { group, sac } = roadClassInfo(road.cls);
        return { ...road, group, sac };
      }),
  });

  return {
    async near(points, marginM = 150) {
      if (!points.length) return [];
      const keys = new Set<string>();
      const box = { west: 180, south: 90, east: -180, north: -90 };
      const tall = marginM / METRES_PER_DEGREE;
      for (const [lon, lat] of points) {
        const wide = tall / Math.cos((lat * Math.PI) / 180);
        box.west = Math.min(box.west, lon - wide);
        box.east = Math.max(box.east, lon + wide);
        box.south = Math.min(box.south, lat - tall);
        box.north = Math.max(box.north, lat + tall);
        keys.add(roadCellKey(lon, lat));
        for (const x of [lon - wide, lon + wide]) {
          for (const y of [lat - tall, lat + tall]) keys.add(roadCellKey(x, y));
        }
      }
      const isIn = ({ lon, lat }: NearRoad) =>
        lon.some(
          (x, i) => x >= box.west && x <= box.east && lat[i] >= box.south && lat[i] <= box.north,
        );
      const tiles = await Promise.all(
        [...keys].map(async (key) => (await cells.load(urlOf(key))) ?? []),
      );
      // A way that crosses an edge stands in every cell that it touches.
      const near = new Map<number, NearRoad>();
      for (const road of tiles.flat())
        if (!near.has(road.id) && isIn(road)) near.set(road.id, road);
      return [...near.values()];
    },
  };
}
