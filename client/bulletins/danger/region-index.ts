// The warning regions' outlines, prepared for asking which region holds a point.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { TREELINE } from './danger-scale.ts';

/** Where they lie beside the bulletins. */
export const OUTLINES_FILE = 'regions_v1.json';

/** Longitude, latitude, and in some files the height; degrees. */
type Position = readonly number[];
type Ring = readonly Position[];

export interface RegionProperties {
  /** Display names by language. */
  readonly n?: Readonly<Record<string, string>>;
  /** The region's own treeline, metres. */
  readonly tl?: number;
  readonly id?: string;
}

/** The published GeoJSON. */
export interface RegionOutlines {
  readonly features?: readonly {
    readonly id?: string | null;
    readonly geometry?:
      | { readonly type: 'Polygon'; readonly coordinates: readonly Ring[] }
      | { readonly type: 'MultiPolygon'; readonly coordinates: readonly (readonly Ring[])[] }
      | null;
    readonly properties?: RegionProperties | null;
  }[];
  readonly valid_on?: string;
  readonly attribution?: string;
  readonly licence?: string;
}

export interface RegionRecord {
  readonly id: string;
  readonly props: RegionProperties;
  /** Degrees. */
  readonly bbox: readonly [w: number, s: number, e: number, n: number];
  /** Longitude and latitude in turn; outer rings and holes of all parts side by side. */
  readonly rings: readonly Float64Array[];
}

export interface RegionIndex {
  /** In the order of the file: where outlines overlap, the first holds. */
  readonly regs: readonly RegionRecord[];
  /** Places in `regs` by cell. */
  readonly grid: ReadonlyMap<number, readonly number[]>;
  readonly cellDeg: number;
  key(i: number, j: number): number;
  readonly byId: ReadonlyMap<string, RegionRecord>;
  readonly meta: Pick<RegionOutlines, 'valid_on' | 'attribution' | 'licence'>;
}

const key = (i: number, j: number) => i * 100_000 + j;

export function indexRegions(outlines: RegionOutlines, cellDeg = 0.25): RegionIndex {
  const regs: RegionRecord[] = [];
  const grid = new Map<number, number[]>();
  for (const feature of outlines.features ?? []) {
    const rings = ringsOf(feature.geometry).map(flatRing);
    const props = feature.properties ?? {};
    const id = feature.id ?? props.id;
    if (!rings.length || !id) continue;
    const bbox = boxOf(rings);
    const [w, s, e, n] = bbox.map((deg) => Math.floor(deg / cellDeg));
    for (let i = w; i <= e; i++) {
      for (let j = s; j <= n; j++) {
        const cell = grid.get(key(i, j));
        if (cell) cell.push(regs.length);
        else grid.set(key(i, j), [regs.length]);
      }
    }
    regs.push({ id, props, bbox, rings });
  }
  const { valid_on, attribution, licence } = outlines;
  const byId = new Map(regs.map((region) => [region.id, region]));
  return { regs, grid, cellDeg, key, byId, meta: { valid_on, attribution, licence } };
}

type Geometry = NonNullable<RegionOutlines['features']>[number]['geometry'];

function ringsOf(geometry: Geometry): readonly Ring[] {
  if (geometry?.type === 'Polygon') return geometry.coordinates;
  return geometry?.type === 'MultiPolygon' ? geometry.coordinates.flat() : [];
}

function flatRing(ring: Ring): Float64Array {
  const flat = new Float64Array(ring.length * 2);
  ring.forEach(([lon, lat], i) => {
    flat[2 * i] = lon;
    flat[2 * i + 1] = lat;
  });
  return flat;
}

function boxOf(rings: readonly Float64Array[]): RegionRecord['bbox'] {
  let [w, s, e, n] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const ring of rings) {
    for (let k = 0; k < ring.length; k += 2) {
      w = Math.min(w, ring[k]);
      e = Math.max(e, ring[k]);
      s = Math.min(s, ring[k + 1]);
      n = Math.max(n, ring[k + 1]);
    }
  }
  return [w, s, e, n];
}

/** Asked tens of thousands of times for one cell of the map, so it creates nothing. */
export function regionAt(index: RegionIndex, lon: number, lat: number): RegionRecord | null {
  const { regs, grid, cellDeg } = index;
  const candidates = grid.get(key(Math.floor(lon / cellDeg), Math.floor(lat / cellDeg)));
  if (!candidates) return null;
  for (const candidate of candidates) {
    const region = regs[candidate];
    const { bbox } = region;
    if (lon < bbox[0] || lat < bbox[1] || lon > bbox[2] || lat > bbox[3]) continue;
    if (holds(region.rings, lon, lat)) return region;
  }
  return null;
}

/** Metres: so near an outline, nobody can tell on which side of it a place lies. They cut corners of crests and streams. */
const OUTLINE_BAND_M = 100;

/** Those that may hold the point: the one whose outline does comes first. */
export function regionsNear(
  index: RegionIndex,
  lon: number,
  lat: number,
  metres = OUTLINE_BAND_M,
): readonly RegionRecord[] {
  const north = metres / METRES_PER_DEGREE;
  const east = north / Math.cos((lat * Math.PI) / 180);
  // Corners of a square: a border that cuts the circle inside it has one of them beyond, however it runs.
  const found = [
    regionAt(index, lon, lat),
    regionAt(index, lon + east, lat + north),
    regionAt(index, lon + east, lat - north),
    regionAt(index, lon - east, lat + north),
    regionAt(index, lon - east, lat - north),
  ];
  return [...new Set(found)].filter((region) => region !== null);
}

/** Even-odd over all rings together, so holes and parts need no telling apart. */
function holds(rings: readonly Float64Array[], lon: number, lat: number): boolean {
  let isInside = false;
  for (const ring of rings) {
    let fromLon = ring[ring.length - 2];
    let fromLat = ring[ring.length - 1];
    for (let k = 0; k < ring.length; k += 2) {
      const toLon = ring[k];
      const toLat = ring[k + 1];
      const crosses = toLat > lat !== fromLat > lat;
      if (crosses && lon < ((fromLon - toLon) * (lat - toLat)) / (fromLat - toLat) + toLon) {
        isInside = !isInside;
      }
      fromLon = toLon;
      fromLat = toLat;
    }
  }
  return isInside;
}

/** Metres: what a bulletin's "treeline" means there. */
export const treelineOf = (region: Pick<RegionRecord, 'props'> | null | undefined): number =>
  Number.isFinite(region?.props.tl) ? Number(region?.props.tl) : TREELINE;

export const regionName = ({ id, props }: RegionRecord, lang = 'en') =>
  props.n?.[lang] || props.n?.en || id;
