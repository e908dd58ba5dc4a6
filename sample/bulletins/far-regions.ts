// The warning regions beyond the detailed ones: each mountain group's own surroundings, over both ranges.
import type { RegionOutlines } from '../../client/bulletins/danger/region-index.ts';
import { cellSW } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { madeCells } from '../made-up/cells.ts';
import type { Size } from '../made-up/size.ts';
import { diceOf, madeName } from '../made-up/spots.ts';
import { DETAILED, isDetailed, roughen, without } from './borders.ts';

/**
 * Turns named points into outlines. FAR_REGIONS gives each listed group an id, farRegions appends
 * made-up ones as the size asks, and farFeatures gives each region the ground nearest to its
 * point, less the boxes in DETAILED. Foreland points take part only as neighbours that cut, and
 * get no outline of their own.
 */
export type FarService = 'AT-S' | 'CH-S' | 'DE-S' | 'ES-S' | 'FR-S' | 'IT-S' | 'SI-S';
type Group = readonly [name: string, lon: number, lat: number];

/**
 * The place in a list makes the id, so a new group belongs at the end of its list: put in the
 * middle, it would shift the ids of all that follow.
 */
const GROUPS: Readonly<Record<FarService, readonly Group[]>> = {
  'FR-S': [
    ['Chablais', 6.6, 46.25],
    ['Aravis', 6.4, 45.92],
    ['Mont-Blanc', 6.85, 45.9],
    ['Bauges', 6.17, 45.65],
    ['Beaufortain', 6.58, 45.68],
    ['Haute-Tarentaise', 6.95, 45.58],
    ['Vanoise', 6.72, 45.36],
    ['Haute-Maurienne', 7.05, 45.25],
    ['Belledonne', 6.05, 45.22],
    ['Chartreuse', 5.8, 45.36],
    ['Vercors', 5.5, 44.95],
    ['Oisans', 6.15, 44.98],
    ['Pelvoux', 6.42, 44.87],
    ['Thabor', 6.6, 45.08],
    ['Dévoluy', 5.9, 44.68],
    ['Champsaur', 6.25, 44.7],
    ['Queyras', 6.82, 44.72],
    ['Embrunais', 6.55, 44.5],
    ['Ubaye', 6.78, 44.36],
    ['Haut-Verdon', 6.55, 44.12],
    ['Mercantour', 7.2, 44.08],
    ['Pays Basque', -0.95, 43.02],
    ['Aspe-Ossau', -0.5, 42.92],
    ['Haute-Bigorre', 0, 42.88],
    ['Couserans', 1.25, 42.84],
    ['Haute-Ariège', 1.65, 42.72],
    ['Capcir-Puymorens', 2.02, 42.6],
    ['Canigou', 2.45, 42.5],
  ],
  'CH-S': [
    ['Waadtländer Alpen', 7.05, 46.36],
    ['Freiburger Alpen', 7.2, 46.6],
    ['Berner Oberland West', 7.5, 46.5],
    ['Berner Oberland Ost', 8, 46.62],
    ['Unterwallis', 7.3, 46.05],
    ['Val d’Anniviers', 7.6, 46.15],
    ['Zermatt', 7.75, 46],
    ['Simplon', 8.05, 46.22],
    ['Goms', 8.25, 46.45],
    ['Emmental', 8.02, 46.88],
    ['Urner Alpen', 8.6, 46.78],
    ['Glarner Alpen', 9, 46.95],
    ['Leventina', 8.75, 46.47],
    ['Maggiatal', 8.55, 46.28],
    ['Surselva', 9, 46.7],
    ['Hinterrhein', 9.35, 46.48],
    ['Alpstein', 9.4, 47.25],
    ['Prättigau', 9.85, 46.9],
    ['Mittelbünden', 9.6, 46.65],
    ['Oberengadin', 9.9, 46.47],
    ['Unterengadin', 10.22, 46.72],
  ],
  'IT-S': [
    ['Valgrisenche', 7.1, 45.64],
    ['Gran Paradiso', 7.35, 45.5],
    ['Monte Rosa', 7.82, 45.82],
    ['Val di Susa', 7.15, 45.08],
    ['Monviso', 7.15, 44.68],
    ['Alpi Marittime', 7.42, 44.28],
    ['Alpi Liguri', 7.8, 44.15],
    ['Ossola', 8.3, 46.08],
    ['Grigne', 9.4, 45.98],
    ['Orobie', 9.85, 46.05],
    ['Valmalenco', 9.85, 46.26],
    ['Adamello', 10.45, 46.1],
    ['Ortles', 10.5, 46.42],
    ['Brenta', 10.9, 46.15],
    ['Monte Baldo', 10.88, 45.75],
    ['Lagorai', 11.5, 46.2],
    ['Altopiano dei Sette Comuni', 11.45, 45.9],
    ['Agordino', 12, 46.3],
    ['Ampezzo', 12.15, 46.55],
    ['Alta Pusteria', 12.1, 46.82],
    ['Carnia', 12.85, 46.45],
    ['Alpi Giulie', 13.4, 46.42],
  ],
  'AT-S': [
    ['Bregenzerwald', 10, 47.32],
    ['Montafon und Arlberg', 10.08, 47.03],
    ['Venediger', 12.3, 47.1],
    ['Defereggen', 12.45, 46.9],
    ['Glockner', 12.75, 47.08],
    ['Kitzbüheler Alpen', 12.35, 47.4],
    ['Pongau', 13.15, 47.32],
    ['Kreuzeck', 13.15, 46.88],
    ['Karnische Alpen', 13, 46.65],
    ['Schladminger Tauern', 13.7, 47.27],
    ['Dachstein', 13.6, 47.5],
    ['Salzkammergut', 13.5, 47.75],
    ['Totes Gebirge', 14.05, 47.68],
    ['Wölzer Tauern', 14.3, 47.28],
    ['Gesäuse', 14.6, 47.58],
    ['Hochschwab', 15.15, 47.6],
    ['Nockberge', 13.8, 46.92],
    ['Seetaler Alpen', 14.5, 47.02],
    ['Koralpe', 15, 46.82],
    ['Karawanken', 14.2, 46.53],
    ['Rax und Schneeberg', 15.7, 47.73],
    ['Fischbacher Alpen', 15.55, 47.42],
  ],
  'DE-S': [
    ['Allgäuer Alpen', 10.28, 47.45],
    ['Werdenfelser Alpen', 11.05, 47.55],
    ['Bayerische Voralpen', 11.8, 47.62],
    ['Chiemgauer Alpen', 12.5, 47.7],
    ['Berchtesgadener Alpen', 12.95, 47.58],
  ],
  'SI-S': [
    ['Julijske Alpe', 13.85, 46.33],
    ['Kamniško-Savinjske Alpe', 14.55, 46.36],
    ['Pohorje', 15.35, 46.5],
  ],
  'ES-S': [
    ['Navarra', -1.05, 42.85],
    ['Jacetania', -0.6, 42.7],
    ['Gállego', -0.22, 42.68],
    ['Sobrarbe', 0.08, 42.58],
    ['Pallaresa', 1.25, 42.57],
    ['Andorra', 1.58, 42.52],
    ['Cadí', 1.8, 42.28],
    ['Ter-Freser', 2.25, 42.35],
  ],
};

/** Land and sea before the mountains, which nobody warns of. */
const FORELAND: readonly LonLat[] = [
  [5.2, 45.6],
  [4.9, 44.9],
  [5.3, 44.3],
  [6.1, 43.7],
  [7.2, 43.6],
  [8.2, 43.85],
  [7.9, 44.6],
  [7.75, 45.2],
  [8.5, 45.6],
  [9.4, 45.55],
  [10.3, 45.5],
  [11.2, 45.4],
  [12.1, 45.75],
  [13.1, 45.95],
  [14.2, 45.85],
  [15.1, 46],
  [15.9, 46.4],
  [16, 47.1],
  [16.4, 47.8],
  [15.2, 48.1],
  [13.9, 48.2],
  [12.6, 48.2],
  [11.5, 48.1],
  [10.4, 47.95],
  [9.3, 47.7],
  [8.3, 47.35],
  [7.4, 47.05],
  [6.6, 46.75],
  [6, 46.25],
  [5.6, 45.95],
  [-1.6, 43.1],
  [-0.7, 43.35],
  [0.2, 43.3],
  [1.4, 43.2],
  [2.3, 42.9],
  [3.1, 42.5],
  [-1.4, 42.5],
  [-0.5, 42.35],
  [0.1, 42.2],
  [1.2, 42.1],
  [2, 41.95],
  [2.7, 42.1],
];

/** Degrees of latitude around a group that are at most its own, and how much wider a degree of longitude is. */
const REACH = 0.4;
/**
 * One value for both ranges: 1 / cos 46.8° is 1.46. Longitudes are divided by it before they are
 * compared with latitudes.
 */
const STRETCH = 1.46;
/**
 * A corner every 15°. The sides run slightly inside the ellipse, at their middle by less than 1 %
 * of its radius.
 */
const SIDES = 24;
/** Degrees between the points of outlines that are as fine as the services draw them. */
const FINE_STEP = 0.0065;

export interface FarRegion {
  readonly id: string;
  readonly service: FarService;
  readonly name: string;
  readonly at: LonLat;
}

/**
 * Numbers start at 11, clear of the single digits of the detailed regions: Aravis, second in its
 * list, becomes FR-S12. The cast is needed because Object.entries types its keys as plain strings.
 */
export const FAR_REGIONS: readonly FarRegion[] = (
  Object.entries(GROUPS) as [FarService, readonly Group[]][]
).flatMap(([service, groups]) =>
  groups.map(([name, lon, lat], i) => ({
    id: `${service}${11 + i}`,
    service,
    name,
    at: [lon, lat] as const,
  })),
);

/** Smaller ones, as evenly spread as their cells. */
function madeRegions(size: Size): FarRegion[] {
  // One set of dice serves the places first and then the names, so a change to the filter before
  // the first throw changes both.
  const dice = diceOf(31);
  // Column plus twice the row must divide by 3, which keeps diagonals of cells that share no side.
  // At 46.9 north, 10.8 gives 1046 and is dropped, 10.9 gives 1047 and stays. Rounding is needed
  // because tenths are inexact in binary. Two throws are spent on each kept cell, even if its
  // point then falls on detailed ground or beyond the count.
  return madeCells(size)
    .map(cellSW)
    .filter(([lon, lat]) => Math.round(10 * (lon + 2 * lat)) % 3 === 0)
    .map(([west, south]): LonLat => [west + 0.1 * dice(), south + 0.1 * dice()])
    .filter((at) => !isDetailed(at))
    .slice(0, size.warningRegions)
    .map((at, i) => {
      // Distance in degrees of latitude, with longitude shrunk to match.
      const awayDeg = (region: FarRegion) =>
        Math.hypot((region.at[0] - at[0]) / STRETCH, region.at[1] - at[1]);
      // The nearest listed group lends its service; on a tie the earlier one wins.
      const { service } = FAR_REGIONS.reduce((a, b) => (awayDeg(b) < awayDeg(a) ? b : a));
      // Numbers from 1000 stay apart from those of the listed groups as long as no list grows to
      // 990.
      return { id: `${service}${1000 + i}`, service, name: madeName(dice), at };
    });
}

/**
 * The listed groups come first and are always all there, so farSituations can tell from the length
 * alone whether made-up ones follow.
 */
export const farRegions = (size: Size): FarRegion[] => [...FAR_REGIONS, ...madeRegions(size)];

/** All that lies nearer to the group than to any other. */
function surroundings([lon, lat]: LonLat, others: readonly LonLat[]): LonLat[] {
  // Starts as an ellipse in degrees, 0.4 high and 0.584 wide from the centre, which is meant to
  // look round on the ground. This is the most a group can get where it has no neighbours.
  let outline = Array.from({ length: SIDES }, (_, i): LonLat => {
    const turn = (2 * Math.PI * i) / SIDES;
    return [lon + STRETCH * REACH * Math.cos(turn), lat + REACH * Math.sin(turn)];
  });
  for (const [otherLon, otherLat] of others) {
    // Dividing by STRETCH twice scales both longitude factors of the product below, so the cut is
    // perpendicular in the stretched measure and not in raw degrees.
    const [east, north] = [(otherLon - lon) / STRETCH ** 2, otherLat - lat];
    // The border lies halfway, so a neighbour more than 0.8 away cannot reach an outline of radius
    // 0.4.
    if (Math.hypot(east * STRETCH, north) > 2 * REACH) continue;
    const [midLon, midLat] = [(otherLon + lon) / 2, (otherLat + lat) / 2];
    // Drops what lies on the other's side of the halfway line, where the value is positive. From
    // Chablais to Mont-Blanc that line passes through 6.725, 46.075. At the group's own point the
    // value is negative for any neighbour elsewhere, so the centre is never cut away.
    outline = without(outline, (at) => east * (at[0] - midLon) + north * (at[1] - midLat));
  }
  return outline;
}

export function farFeatures(size: Size): NonNullable<RegionOutlines['features']> {
  const regions = farRegions(size);
  // Passing undefined counts as leaving the argument out, as ring in regions.ts does.
  const stepDeg = size.warningRegions ? FINE_STEP : undefined;
  const seeds = [...regions.map(({ at }) => at), ...FORELAND];
  return regions.map(({ id, name, at }) => {
    // The seed is left out by identity, not by value, which works because seeds holds the very
    // same tuples as regions.
    const whole = surroundings(
      at,
      seeds.filter((seed) => seed !== at),
    );
    // Each box splits every piece that the boxes before it left, so one region can end up as
    // several polygons, or as none if the boxes cover it.
    const pieces = DETAILED.reduce(
      (left, box) => left.flatMap((piece) => beside(piece, box)),
      [whole],
    );
    return {
      id,
      properties: { n: { en: name } },
      geometry: {
        type: 'MultiPolygon',
        coordinates: pieces.map((piece) => [roughen(piece, stepDeg)]),
      },
    };
  });
}

/** What a box leaves of a polygon: west and east of it, then north and south. */
function beside(outline: readonly LonLat[], [w, s, e, n]: GeoBox): LonLat[][] {
  // The strip between the western and eastern edges. North and south are cut from it alone, so
  // that the corners belong to west and east and no two pieces overlap.
  const between = without(
    without(outline, ([lon]) => lon - e),
    ([lon]) => w - lon,
  );
  // Beside a box from 10 to 12 east and 46 to 47 north, the point 9, 48 falls to the west piece
  // and 11, 48 to the north piece. Fewer than three points enclose no area, so such remains are
  // dropped.
  return [
    without(outline, ([lon]) => lon - w),
    without(outline, ([lon]) => e - lon),
    without(between, ([, lat]) => n - lat),
    without(between, ([, lat]) => lat - s),
  ].filter((piece) => piece.length > 2);
}
