// The forecast's number at a point of the ground: that of the square which the point lies in, as baked.

import { fieldAtUV } from '../forecast/field-at.ts';
import { FINE, type FieldEntry } from '../forecast/records.ts';
import type { Frame } from '../geo/frame.ts';
import type { WorldRect } from '../geo/rectangles.ts';
import { onOneGrid } from '../ground/cells/snow-change.ts';
import type { AppState } from '../map/app-state.ts';
import type { SpotHost } from './host.ts';

export type Resolution = '30 m' | '120 m';

export interface GroundPoint {
  readonly x: number;
  readonly z: number;
}

/** Depths in metres, NaN for no data. */
export interface SpotReading {
  readonly depth: number;
  /** Against the day that powder is counted from; only where the cell holds that day too. */
  readonly change: number;
  /** Side of the squares that were compared. */
  readonly changeRes: Resolution;
  /** The snow that it was read from. */
  readonly field: FieldEntry;
  readonly product: string;
  readonly cell: string;
  readonly lon: number;
  readonly lat: number;
  /** Shares of the cell from its west and its north edge. */
  readonly u: number;
  readonly v: number;
}

export interface Change {
  /** NaN where either day has no data. */
  readonly metres: number;
  readonly res: Resolution;
}

/** Over the squares that both days have. */
export function changeAtUV(day: FieldEntry, base: FieldEntry | null, u: number, v: number): Change {
  const { fieldA, fieldB } = base ? onOneGrid(day, base) : { fieldA: day, fieldB: null };
  return {
    metres: fieldAtUV(fieldA, u, v) - fieldAtUV(fieldB, u, v),
    res: fieldA.product === FINE ? '30 m' : '120 m',
  };
}

export const shareOf = ({ x, z }: GroundPoint, [x0, z0, width, depth]: WorldRect) => ({
  u: (x - x0) / width,
  v: (z - z0) / depth,
});

/** From the snow of the point's cell; `base` is that of the day that powder is counted from. */
export function readingIn(
  frame: Frame,
  hit: GroundPoint,
  { cell, rect }: { readonly cell: string; readonly rect: WorldRect },
  field: FieldEntry,
  base: FieldEntry | null = null,
): SpotReading {
  const { u, v } = shareOf(hit, rect);
  const [lon, lat] = frame.toGeo(hit.x, hit.z);
  const change = changeAtUV(field, base, u, v);
  return {
    depth: fieldAtUV(field, u, v),
    change: change.metres,
    changeRes: change.res,
    field,
    product: field.product,
    cell,
    lon,
    lat,
    u,
    v,
  };
}

/** Null where no snow of the shown day has been loaded. */
export function valueAt({ ts }: Pick<AppState, 'ts'>, hit: GroundPoint): SpotReading | null {
  const tile = ts?.tileAt(hit.x, hit.z);
  return ts && tile?.fieldA ? readingIn(ts.frame, hit, tile, tile.fieldA, tile.fieldB) : null;
}

/**
 * Whether the map is about to read snow of the shown day there. What failed to come is asked for again, so it counts
 * as well.
 */
export function isOnItsWay(
  { S, env, map }: Pick<SpotHost, 'S' | 'env' | 'map'>,
  { x, z }: GroundPoint,
): boolean {
  const { ts, ix } = S;
  const tile = ts?.tileAt(x, z);
  // From far out, cells stay as they are, and a picture shows the snow.
  if (map.ovShowing() || !env.row()?.any || !tile || tile.fieldA) return false;
  // The plan wishes for nothing where no index of the day lists the cell.
  return tile.fieldWish !== null || !(ix?.fine || ix?.coarse);
}
