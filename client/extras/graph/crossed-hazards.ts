// Which published hazards a tour's line runs into. Pure, but for the reader that it is handed. Longitude and latitude
// serve as plane coordinates: over a tour's length the difference does not show.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import { isInRing } from '../../geo/ring.ts';
import { overlap } from '../../places/tiles/tile-rules.ts';
import { MOST_TILES, polygonsOf, tilesCovering } from './hazard-files.ts';

type Ring = readonly LonLat[];

export interface HazardFeature {
  readonly geometry: Readonly<Record<string, unknown>>;
  readonly properties: Readonly<Record<string, unknown>>;
}

/** All that is published of it, and what of that every list names. */
export interface CrossedHazard extends Readonly<Record<string, unknown>> {
  readonly id: string;
  readonly kind?: string;
  readonly label?: string;
  readonly quote?: string;
  readonly credit?: string;
  readonly feature: HazardFeature;
}

export function boxOfLine(line: readonly LonLat[]): GeoBox | null {
  const box: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [lon, lat] of line) {
    if (!Number.isFinite(lon) || !Number.isFinite(lat)) continue;
    box[0] = Math.min(box[0], lon);
    box[1] = Math.min(box[1], lat);
    box[2] = Math.max(box[2], lon);
    box[3] = Math.max(box[3], lat);
  }
  return box[0] <= box[2] ? box : null;
}

/** A box that needs too many gets none, and whoever asks tells that nothing was read. */
export function tilesForBox(box: GeoBox): string[] {
  const tiles = tilesCovering(box, MOST_TILES + 1);
  return tiles.length > MOST_TILES ? [] : tiles;
}

/** `base` is the folder of the region's network. A file that can't be read adds nothing: its reader may note it. */
export async function loadHazardTiles(
  box: GeoBox,
  fetchJSON: (url: string) => Promise<unknown>,
  base: string,
): Promise<HazardFeature[]> {
  const folder = base.replace(/\/?$/, '/');
  const found = new Map<string, HazardFeature>();
  await Promise.all(
    tilesForBox(box).map(async (tile) => {
      const file = await fetchJSON(`${folder}hazards/${tile}.json`).catch(() => null);
      for (const feature of listOf(isRecord(file) ? file.features : null)) {
        const { geometry, properties } = isRecord(feature) ? feature : {};
        const id = isRecord(properties) ? asText(properties.id) : '';
        // One that lies in several tiles is the same in all of them.
        if (!id || !isRecord(geometry) || found.has(id)) continue;
        found.set(id, feature as unknown as HazardFeature);
      }
    }),
  );
  return [...found.values()];
}

/** Of each polygon: the outline, then its holes. */
const ringsOf = ({ geometry }: HazardFeature): (readonly Ring[])[] =>
  polygonsOf(geometry).map((rings) => listOf(rings) as readonly Ring[]);

/** On which side of the line from `a` to `b` it lies: 0 on the line itself. */
const side = ([ax, ay]: LonLat, [bx, by]: LonLat, [x, y]: LonLat) =>
  Math.sign((bx - ax) * (y - ay) - (by - ay) * (x - ax));

/** Lines that only touch do not. */
const cross = (a: LonLat, b: LonLat, c: LonLat, d: LonLat) =>
  side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;

export function lineCrosses(line: readonly LonLat[], feature: HazardFeature): boolean {
  const lineBox = boxOfLine(line);
  return ringsOf(feature).some((rings) => {
    const [outline, ...holes] = rings;
    const box = outline && boxOfLine(outline);
    if (!lineBox || !box || !overlap(lineBox, box)) return false;
    const isInside = ([x, y]: LonLat) =>
      isInRing(outline, x, y) && !holes.some((hole) => hole.length > 0 && isInRing(hole, x, y));
    if (line.some(isInside)) return true;
    return rings.some((ring) =>
      ring.some((to, i) => {
        const from = ring[i - 1];
        return from && line.some((end, n) => n > 0 && cross(line[n - 1] as LonLat, end, from, to));
      }),
    );
  });
}

/** By any of the lines. Cautions first, then by what they are called. */
export function hazardsCrossed(
  features: readonly HazardFeature[] | null,
  lines: readonly (readonly LonLat[])[],
): CrossedHazard[] {
  return (features ?? [])
    .filter((feature) => lines.some((line) => lineCrosses(line, feature)))
    .map((feature) => ({ ...feature.properties, id: asText(feature.properties.id), feature }))
    .map((hazard) => hazard as CrossedHazard)
    .sort(
      (a, b) =>
        Number(b.kind === 'caution') - Number(a.kind === 'caution') ||
        asText(a.label).localeCompare(asText(b.label)),
    );
}
