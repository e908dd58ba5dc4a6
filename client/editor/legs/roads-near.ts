// The forest roads, farm tracks and marked paths near a line, from the files that the map draws them from.
import type { fetchJSON } from '../../core/net/fetches.ts';
import { type RoadClass, roadClassInfo } from '../../extras/roads/road-class.ts';
import { decodeRoadTile, type RoadRecord } from '../../extras/roads/road-tile.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { roadCellKey } from '../../geo/overlay-tiles.ts';

/** `sac`: a path's grade from 1 to 6, 9 for one beyond, 0 for all else. */
export interface NearRoad extends RoadRecord, Pick<RoadClass, 'group' | 'sac'> {}

export interface TourRoads {
  /** Whole ways that come within so many metres of the box around the points. Never rejects. */
  near(points: readonly LonLat[], marginM?: number): Promise<readonly NearRoad[]>;
}

/** `folder` holds the range's cells, without a slash at its end. `isGone` tells a file that isn't there. */
export function createTourRoads(
  folder: () => string,
  read: typeof fetchJSON,
  whenOnline: (callback: () => void) => void,
): TourRoads {
  const cells = new Map<string, Promise<readonly NearRoad[]>>();
  const failed = new Set<string>();
  whenOnline(() => {
    for (const url of failed) cells.delete(url);
    failed.clear();
  });

  async function readCell(url: string): Promise<readonly NearRoad[]> {
    try {
      const roads = decodeRoadTile(await read(url, 'roads'));
      return roads.map((road) => {
        const { group, sac } = roadClassInfo(road.cls);
        return { ...road, group, sac };
      });
    } catch (error) {
      if ((error as { status?: number }).status !== 404) failed.add(url);
      return [];
    }
  }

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
        [...keys].map((key) => {
          const url = `${folder()}/${key}.json`;
          const cell = cells.get(url) ?? readCell(url);
          cells.set(url, cell);
          return cell;
        }),
      );
      // A way that crosses an edge stands in every cell that it touches.
      const near = new Map<number, NearRoad>();
      for (const road of tiles.flat())
        if (!near.has(road.id) && isIn(road)) near.set(road.id, road);
      return [...near.values()];
    },
  };
}
