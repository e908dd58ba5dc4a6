// Tiles of roads, paths and car parks: a file for each 0.1 degree cell, written column by column. Pure.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { decodeLine } from '../../geo/overlay-tiles.ts';

export interface RoadRecord {
  /** The mapped way's. A way that crosses an edge stands in every cell that it touches. */
  readonly id: number;
  /** See `roadClassInfo`. */
  readonly cls: string;
  /** Degrees, two points at least. */
  readonly lon: Float64Array;
  readonly lat: Float64Array;
  /** Empty for most. */
  readonly name: string;
  /** Closed to the public, also on foot. */
  readonly restricted: boolean;
  /** Closed to motor vehicles, or open to foresters and residents alone. */
  readonly noMotor: boolean;
}

/** Bits of a car park's `flags`. */
export const PK = {
  UNDER: 1,
  MULTI: 2,
  FEE: 4,
  FREE: 8,
  /** Park and ride. */
  PR: 16,
  LIMITED: 32,
  /** Beside a lift, or at a trailhead. */
  LIFT: 64,
  TRAIL: 128,
} as const;

export interface ParkingRecord {
  readonly lon: number;
  readonly lat: number;
  readonly flags: number;
  /** Spaces, 0 where nobody counted them. */
  readonly cap: number;
  readonly name: string;
  /** How large its ground is, 0 to 4. */
  readonly ac: number;
  /** The lift or ski area close by. */
  readonly near: string;
}

/** Empty for anything that is no such tile. */
export function decodeRoadTile(tile: unknown): RoadRecord[] {
  if (!isRecord(tile)) return [];
  const { cls, lens, lines, dids } = tile;
  if (typeof cls !== 'string' || ![lens, lines, dids].every(Array.isArray)) return [];
  const counts = lens as readonly number[];
  const steps = lines as readonly number[];
  const idSteps = dids as readonly number[];
  const restricted = new Set(listOf(tile.a));
  const noMotor = new Set(listOf(tile.mv));
  const names = listOf(tile.name_tab);
  const nameAt = isRecord(tile.name_ix) ? tile.name_ix : {};

  const roads: RoadRecord[] = [];
  const total = Math.min(Math.trunc(Number(tile.n)) || 0, counts.length, cls.length >> 1);
  let id = Number(tile.id0);
  let start = 0;
  for (let i = 0; i < total; i++) {
    if (i) id += idSteps[i - 1] ?? Number.NaN;
    const count = counts[i] as number;
    // Where a column was cut short, nothing after it can be told apart.
    if (start + 2 * count > steps.length || Number.isNaN(id)) break;
    if (count >= 2) {
      roads.push({
        id,
        cls: cls.slice(2 * i, 2 * i + 2),
        ...decodeLine(steps, start, count),
        name: String(names[Number(nameAt[i])] ?? ''),
        restricted: restricted.has(i),
        noMotor: noMotor.has(i),
      });
    }
    start += 2 * count;
  }
  return roads;
}

export function decodeParkingTile(tile: unknown): ParkingRecord[] {
  if (!isRecord(tile)) return [];
  const names = listOf(tile.pk_names);
  const lifts = listOf(tile.pk_near);
  const rows = listOf(tile.pk).filter((row) => Array.isArray(row) && row.length >= 3) as number[][];
  const whole = (value: number | undefined) => Math.trunc(Number(value)) || 0;
  // Each place is a step from the one before.
  const { lon, lat } = decodeLine(rows.flatMap(([east = 0, north = 0]) => [east, north]));
  return rows.map(([, , flags, cap, name = -1, ac, near = -1], i) => ({
    lon: lon[i] as number,
    lat: lat[i] as number,
    flags: whole(flags),
    cap: whole(cap),
    name: String(names[name] ?? ''),
    ac: whole(ac),
    near: String(lifts[near] ?? ''),
  }));
}
