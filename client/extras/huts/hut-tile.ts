// Published tiles of huts. Pure.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { decodeLine } from '../../geo/overlay-tiles.ts';
import type { OpenedPlace } from '../../map/ports/place-navigation.ts';
import { kmBetween } from '../../places/files/place-table.ts';
import type { Sign } from '../signs/sign-layer.ts';
import type { SignPlace } from '../signs/sign-tiles.ts';
import { CLASSES, type HutKind } from './hut-class.ts';

/** All as mapped. What nobody mapped is missing. */
interface HutTexts {
  /** Name. */
  readonly n?: string;
  /** When it is open. */
  readonly oh?: string;
  /** Reservation: "yes", "req", "rec", "members" or "no". */
  readonly r?: string;
  /** "yes", "no" or an amount. */
  readonly fee?: string;
  /** Who runs it, and the code of their club. */
  readonly o?: string;
  readonly cl?: string;
  /** How to get there, and what it is like. */
  readonly ac?: string;
  readonly ds?: string;
  readonly ph?: string;
  readonly em?: string;
  /** Where to book, and its own site. */
  readonly bk?: string;
  readonly u?: string;
  /** Its article, as "de:Title", and its number there; in the open map, as "n123"; and among shelters. */
  readonly wp?: string;
  readonly wd?: string;
  readonly id?: string;
  readonly rf?: string;
  /** Who mapped it: the open map, the list of shelters, the encyclopedia, or the first two: "o", "r", "w", "or". */
  readonly src?: string;
}

interface HutNumbers {
  /** Metres above the sea. */
  readonly e?: number;
  /** Beds, and those of the winter room. */
  readonly b?: number;
  readonly wb?: number;
  /** Winter room: 1 for one, 0 for none. */
  readonly w?: number;
  /** 1: mapped as a restaurant only. */
  readonly d?: number;
}

export interface HutRecord extends HutTexts, HutNumbers {
  readonly k: HutKind;
  /** What it has: see `FACILITIES`. */
  readonly f?: readonly unknown[];
}

export interface Hut extends Sign, HutRecord {}

const NUMBERS: readonly string[] = ['e', 'b', 'wb', 'w', 'd'] satisfies (keyof HutNumbers)[];

/** Texts may have been written as numbers. */
function readHut(record: Readonly<Record<string, unknown>>): HutRecord {
  const { k, f, ...others } = record;
  const known = Object.entries(others).filter(([name, value]) =>
    NUMBERS.includes(name)
      ? Number.isFinite(value)
      : ['string', 'number'].includes(typeof value) && value !== '',
  );
  const texts = known.map(([name, value]) => [
    name,
    NUMBERS.includes(name) ? value : String(value),
  ]);
  const kind = Object.hasOwn(CLASSES, String(k)) ? (k as HutKind) : 's';
  return { ...Object.fromEntries(texts), k: kind, f: listOf(f) };
}

const MOST_BEDS = 9999;

/** Restaurants come after all huts that house people. */
export const hutScore = ({ k, d, b = 0 }: HutRecord): number =>
  Math.min(MOST_BEDS, b) - (MOST_BEDS + 1) * (CLASSES[k].rank + (d ? 0.5 : 0));

export function decodeHuts(
  tile: unknown,
  placeOf: (at: number, lon: number, lat: number) => SignPlace,
): Hut[] {
  if (!isRecord(tile)) return [];
  const { lon, lat } = decodeLine(listOf(tile.pts) as number[]);
  return listOf(tile.huts).flatMap((record, i) => {
    if (!isRecord(record) || !(i < lon.length)) return [];
    const hut = readHut(record);
    return [{ ...hut, ...placeOf(i, lon[i] as number, lat[i] as number), sc: hutScore(hut) }];
  });
}

/** Neighbouring valleys may each have a hut of that name. */
export function findHut<Found extends Pick<Hut, 'n' | 'lon' | 'lat'>>(
  near: readonly Found[],
  place: OpenedPlace,
): Found | undefined {
  const key = normalizeSearchText(place.name);
  return near
    .filter(({ n }) => normalizeSearchText(n) === key)
    .sort((a, b) => kmBetween(a, place) - kmBetween(b, place))[0];
}

const SMALL = 0.35;
const LARGE = 1.5;
const LARGE_BEDS = 60;

/** Metres of ground between the camera and the hut. */
export function hutReach({ k, d, b = 0 }: HutRecord): number {
  const { reachM } = CLASSES[k];
  if (k !== 's') return reachM;
  if (d) return SMALL * reachM;
  return b >= LARGE_BEDS ? LARGE * reachM : reachM;
}
