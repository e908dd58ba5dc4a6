// Stops of trains, trams, buses and cable cars: how their tiles are read, and which of them matter. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { Sign } from '../signs/sign-layer.ts';
import type { SignPlace } from '../signs/sign-tiles.ts';
import { KINDS, type StopKind } from './stop-kind.ts';

export interface StopRecord extends Sign {
  readonly k: StopKind;
  /** From 1, a railway station with regular trains, to 4, an ordinary stop in a town. */
  readonly t: number;
  readonly n: string;
  /** Its lines, with commas between. */
  readonly r: string;
  /** Who runs it, or its network. */
  readonly o: string;
}

const RAIL_SCORE = 10_000;
const TIER_SCORE = [0, RAIL_SCORE, 300, 150, 0];

const lineCount = ({ r }: Pick<StopRecord, 'r'>): number =>
  r.split(',').filter((line) => line.trim()).length;

function stopScore(stop: Pick<StopRecord, 't' | 'r'> & { readonly sc?: unknown }): number {
  if (Number.isFinite(stop.sc)) return stop.sc as number;
  return (TIER_SCORE[stop.t] ?? 0) + 5 * Math.min(lineCount(stop), 12);
}

const UNITS_PER_DEG = 1e5;

/** Rows that cannot be read are passed over. */
export function decodeStops(
  tile: unknown,
  placeOf: (at: number, lon: number, lat: number) => SignPlace,
): StopRecord[] {
  if (!isRecord(tile)) return [];
  const textAt = (list: unknown, at: unknown) =>
    typeof at === 'number' ? asText(listOf(list)[at]) : '';
  return listOf(tile.stops).flatMap((row, i) => {
    if (!Array.isArray(row) || row.length < 4 || !Object.hasOwn(KINDS, row[2])) return [];
    const [lonE5, latE5, k, tier, name, routes, operator, score] = row;
    const about = {
      k: k as StopKind,
      t: Math.min(4, Math.max(1, Math.trunc(tier) || 0)),
      n: textAt(tile.names, name),
      r: textAt(tile.routes, routes),
      o: textAt(tile.ops, operator),
    };
    const place = placeOf(i, lonE5 / UNITS_PER_DEG, latE5 / UNITS_PER_DEG);
    return { ...place, ...about, sc: stopScore({ ...about, sc: score }) };
  });
}
