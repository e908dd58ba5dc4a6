// Ski areas as they are published, and what lies in them. Distances are those of a flat map around the place
// that is asked about.
import { normalizeSearchText } from '../../core/search-text.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import { toSegment } from '../../geo/segment.ts';
import type { LineFeature } from '../lines/line-feature.ts';

export interface SkiAreaRecord {
  readonly id?: string;
  readonly sid: string;
  readonly name: string;
  readonly c: LonLat;
  readonly bb: GeoBox;
  /** Each the first point, then the steps from point to point, in `UNITS` a degree. */
  readonly rings: readonly (readonly number[])[];
  readonly runs?: RunCounts;
  readonly lifts?: LiftCounts;
  /** Points one after another, in `UNITS` a degree. */
  readonly ends?: readonly number[];
}

/** How many runs of each difficulty, and their kilometres. */
export type RunCounts = Readonly<Record<string, readonly [count: number, km: number]>>;
export type LiftCounts = Readonly<Record<string, number>>;

/** Degrees; the last point is the first again. */
export interface Ring {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}

export interface SkiArea {
  /** Unique in its file. */
  readonly id: string;
  /** What lifts, runs and passes name the area by. Outlines of several resorts may share one. */
  readonly sid: string;
  readonly name: string;
  readonly c: LonLat;
  readonly bb: GeoBox;
  /** They don't overlap on the ground. */
  readonly rings: readonly Ring[];
  readonly areaKm2: number;
  readonly runs: RunCounts;
  readonly lifts: LiftCounts;
  /** Where its lifts begin and end. */
  readonly ends: readonly LonLat[];
  /** Its name in addresses; empty until the whole file is known. */
  slug: string;
}

const UNITS = 10_000;
const KM_PER_DEGREE = METRES_PER_DEGREE / 1000;
/** Degrees that an outline may stand off the box around its pistes. */
const BOX_MARGIN = 0.003;

const cosOf = (latitude: number) => Math.cos((latitude * Math.PI) / 180);

function decodeRing(steps: readonly number[]): Ring {
  const count = Math.floor(steps.length / 2);
  const lon = new Float64Array(count + 1);
  const lat = new Float64Array(count + 1);
  let [x, y] = [0, 0];
  for (let i = 0; i < count; i++) {
    x += steps[2 * i];
    y += steps[2 * i + 1];
    lon[i] = x / UNITS;
    lat[i] = y / UNITS;
  }
  lon[count] = lon[0];
  lat[count] = lat[0];
  return { lon, lat };
}

function ringKm2({ lon, lat }: Ring): number {
  let twice = 0;
  for (let i = 1; i < lon.length; i++) twice += lon[i - 1] * lat[i] - lon[i] * lat[i - 1];
  return (Math.abs(twice) / 2) * KM_PER_DEGREE ** 2 * cosOf(lat[0]);
}

/** A range has more than a thousand, and few are ever looked at: outlines are decoded when they are. */
export function decodeArea(record: SkiAreaRecord): SkiArea {
  const { id, sid, name, c, bb, runs = {}, lifts = {}, ends = [] } = record;
  let rings: readonly Ring[] | null = null;
  let areaKm2 = Number.NaN;
  return {
    id: id ?? sid,
    sid,
    name,
    c,
    bb,
    get rings() {
      rings ??= record.rings.map(decodeRing);
      return rings;
    },
    get areaKm2() {
      if (Number.isNaN(areaKm2)) areaKm2 = this.rings.reduce((sum, ring) => sum + ringKm2(ring), 0);
      return areaKm2;
    },
    runs,
    lifts,
    get ends() {
      return Array.from(
        { length: Math.floor(ends.length / 2) },
        (_, i): LonLat => [ends[2 * i] / UNITS, ends[2 * i + 1] / UNITS],
      );
    },
    slug: '',
  };
}

/** By the crossings of a ray toward the east. */
export function pointInRing(lon: number, lat: number, ring: Ring): boolean {
  let isInside = false;
  for (let i = 0, last = ring.lon.length - 1; i < ring.lon.length; last = i++) {
    const [y0, y1] = [ring.lat[last], ring.lat[i]];
    if (y0 > lat === y1 > lat) continue;
    const [x0, x1] = [ring.lon[last], ring.lon[i]];
    if (lon < x1 + ((lat - y1) / (y0 - y1)) * (x0 - x1)) isInside = !isInside;
  }
  return isInside;
}

/** False for places that lie farther away: spares them a look at the rings, which are decoded at the first one. */
function mayLieWithin(km: number, { bb }: SkiArea, lon: number, lat: number): boolean {
  const [west, south, east, north] = bb;
  const tall = BOX_MARGIN + km / KM_PER_DEGREE;
  const wide = BOX_MARGIN + km / (KM_PER_DEGREE * cosOf(lat));
  return lon >= west - wide && lon <= east + wide && lat >= south - tall && lat <= north + tall;
}

const inArea = (area: SkiArea, lon: number, lat: number): boolean =>
  mayLieWithin(0, area, lon, lat) && area.rings.some((ring) => pointInRing(lon, lat, ring));

/** The smallest area there, since a small one may lie in a large one. */
export function areaAt(areas: readonly SkiArea[], lon: number, lat: number): SkiArea | null {
  let found: SkiArea | null = null;
  for (const area of areas) {
    if (inArea(area, lon, lat) && !(found && found.areaKm2 <= area.areaKm2)) found = area;
  }
  return found;
}

/** A line that nobody files under another area counts as this one's. */
export function featureInArea(
  { sid, area: name }: Pick<LineFeature, 'sid' | 'area'>,
  area: Pick<SkiArea, 'sid' | 'name'>,
): boolean {
  if (!sid && !name) return true;
  if (sid && sid === area.sid) return true;
  return Boolean(name) && normalizeSearchText(name) === normalizeSearchText(area.name);
}

/** 0 inside. */
export function distToAreaKm(area: SkiArea, lon: number, lat: number): number {
  if (inArea(area, lon, lat)) return 0;
  const eastKm = KM_PER_DEGREE * cosOf(lat);
  let leastKm = Number.POSITIVE_INFINITY;
  for (const ring of area.rings) {
    const flatAt = (i: number) =>
      [(ring.lon[i] - lon) * eastKm, (ring.lat[i] - lat) * KM_PER_DEGREE] as const;
    for (let i = 1; i < ring.lon.length; i++) {
      leastKm = Math.min(leastKm, toSegment([0, 0], flatAt(i - 1), flatAt(i)).d);
    }
  }
  return leastKm;
}

export const isNearArea = (area: SkiArea, lon: number, lat: number, km: number): boolean =>
  mayLieWithin(km, area, lon, lat) && distToAreaKm(area, lon, lat) < km;

/** The nearest first; what lies as near keeps its order. */
export function nearest<Item extends { readonly lon?: unknown; readonly lat?: unknown }>(
  area: SkiArea,
  items: readonly Item[],
  limit = 4,
  maxKm = 12,
): { readonly item: Item; readonly km: number }[] {
  return items
    .flatMap((item) => {
      const { lon, lat } = item as { lon: number; lat: number };
      if (!mayLieWithin(maxKm, area, lon, lat)) return []; // nor do places that nobody knows
      const km = distToAreaKm(area, lon, lat);
      return km <= maxKm ? [{ item, km }] : [];
    })
    .sort((a, b) => a.km - b.km)
    .slice(0, limit);
}
