// Published tiles of public toilets. Pure.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { decodeLine } from '../../geo/overlay-tiles.ts';
import type { Sign } from '../signs/sign-layer.ts';
import type { SignPlace } from '../signs/sign-tiles.ts';

/** Bits of a toilet's `flags`. */
export const WC = {
  FEE: 1,
  FREE: 2,
  /** For wheelchairs: yes, limited, no. */
  WC_YES: 4,
  WC_LIM: 8,
  WC_NO: 16,
  /** In a ski area. */
  SKI: 32,
  /** A building of its own. */
  BLDG: 64,
} as const;

/** Texts are empty where nobody mapped them. */
export interface WcRecord {
  readonly flags: number;
  readonly name: string;
  /** Operator. */
  readonly op: string;
  readonly hours: string;
  /** The ski area that it is in. */
  readonly ski: string;
}

/** 1 is the most important. */
export type Tier = 1 | 2 | 3;

export interface Toilet extends Sign, WcRecord {
  readonly t: Tier;
}

const TELLING = WC.FEE | WC.FREE | WC.WC_YES | WC.WC_LIM | WC.WC_NO;

function wcTier({ flags, name, hours }: WcRecord): Tier {
  if (flags & WC.SKI) return 1;
  return name || hours || flags & TELLING ? 2 : 3;
}

export function decodeWcTile(
  tile: unknown,
  placeOf: (at: number, lon: number, lat: number) => SignPlace,
): Toilet[] {
  if (!isRecord(tile)) return [];
  const rows = listOf(tile.pts).filter(
    (row) => Array.isArray(row) && row.length >= 3,
  ) as number[][];
  const { lon, lat } = decodeLine(rows.flatMap(([east = 0, north = 0]) => [east, north]));
  const textIn = (table: unknown, at = -1) => String(listOf(table)[at] ?? '');
  return rows.map(([, , flags, name, op, hours, ski], i) => {
    const toilet = {
      flags: Math.trunc(Number(flags)) || 0,
      name: textIn(tile.names, name),
      op: textIn(tile.ops, op),
      hours: textIn(tile.hours, hours),
      ski: textIn(tile.ski, ski),
    };
    const t = wcTier(toilet);
    return { ...toilet, ...placeOf(i, lon[i] as number, lat[i] as number), t, sc: -t };
  });
}
