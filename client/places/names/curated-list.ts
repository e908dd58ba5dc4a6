// The places chosen by hand to give bearings on the far map. Pure.
import { slugText } from '../../core/address/place-slug.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

export interface CuratedPlace {
  readonly name: string;
  readonly kind: string;
  readonly lat: number;
  readonly lon: number;
  readonly ele: number;
  /** 1 is seen from farthest out. */
  readonly tier: 1 | 2;
  readonly key: string;
}

const CUR_KINDS = ['town', 'village', 'peak', 'valley'];
/** Degrees within which a place may lie from where the list has it. */
const NEAR_LAT = 0.04;
const NEAR_LON = 0.055;

export const isCuratedKind = (kind: string | undefined): boolean => CUR_KINDS.includes(kind ?? '');

/** The same for "St. Anton" and "St Anton", "Sölden" and "Solden". */
const curKey = (name: unknown) => slugText(name).replaceAll('-', '');

/** What names no place is left out. */
export function readCurated(file: unknown): CuratedPlace[] {
  const items = (file as { items?: unknown } | null)?.items;
  if (!Array.isArray(items)) return [];
  return (items as Partial<PlaceRow>[])
    .filter(({ kind, lat, lon }) => isCuratedKind(kind) && [lat, lon].every(Number.isFinite))
    .map(({ name = '', kind = '', lat = 0, lon = 0, ele, tier }) => ({
      name: String(name),
      kind,
      lat,
      lon,
      ele: Number(ele) || 0,
      tier: tier === 1 ? 1 : 2,
      key: curKey(name),
    }));
}

/** A village may stand for a town of the list. */
const listKind = (kind: string) => (kind === 'village' ? 'town' : kind);

export function findCurated(
  list: readonly CuratedPlace[],
  { name, kind, lat, lon }: Pick<PlaceRow, 'name' | 'kind' | 'lat' | 'lon'>,
): CuratedPlace | undefined {
  let key: string | undefined; // slow to make, and few places are near one of the list
  return list.find((entry) => {
    const isNear = Math.abs(entry.lat - lat) < NEAR_LAT && Math.abs(entry.lon - lon) < NEAR_LON;
    if (!isNear || listKind(entry.kind) !== listKind(kind)) return false;
    key ??= curKey(name);
    return entry.key === key;
  });
}
