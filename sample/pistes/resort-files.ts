// The files of the ski areas' outlines, each with what lies in it.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { writeJson } from '../files.ts';
import { SKI_AREAS } from '../places/ski-areas.ts';
import type { World } from '../stage.ts';
import { lengthM } from '../ways/smooth.ts';
import type { LaidSkiArea } from './made-areas.ts';
import { outlineOf } from './outline.ts';

/** A piece of a lift or run. */
export interface LaidPiece {
  /**
   * Not enough to tell resorts apart, since Hochgurgl and Obergurgl share one.
   */
  readonly sid: string;
  /** What the piece is one with. */
  readonly feature: { readonly kind: string };
  /**
   * From end to end. It needs at least one point, as the first and the last are read without a
   * check.
   */
  readonly line: readonly LonLat[];
}

/**
 * An entry of the resort list before its outline is known. Its isMine picks the pieces, and a
 * piece may belong to more than one resort.
 */
interface Resort {
  readonly id: string;
  readonly sid: string;
  readonly name: string;
  readonly isMine: (piece: LaidPiece) => boolean;
}

/**
 * Whole numbers in the files are ten-thousandths of a degree, about 11 m from south to north.
 */
const UNITS = 10_000;

/**
 * Looks at the two ends only, so a piece that bulges out of the box in between still counts. An
 * end exactly on the edge does not.
 */
const isIn =
  ([west, south, east, north]: GeoBox) =>
  ({ line }: LaidPiece) =>
    [line[0], line[line.length - 1]].every(
      ([lon, lat]) => lon > west && lon < east && lat > south && lat < north,
    );

/** Shares its lift company, and so its id, with Obergurgl. */
const isHochgurgl = isIn([11.02, 46.88, 11.09, 46.9]);
/** Lies in the middle of a large area. */
const isKinderland = isIn([11.117, 47.005, 11.123, 47.008]);

/**
 * The id depends on the position in SKI_AREAS: the second entry gets w31415927, the first and
 * third an s with their sid. Inserting an area changes the ids of those after it.
 */
const RESORTS: readonly Resort[] = [
  ...SKI_AREAS.map(({ sid, name }, at) => ({
    id: at % 2 ? `w${31_415_926 + at}` : `s${sid}`,
    sid,
    name,
    // Without the exception, Hochgurgl's pieces would count for Obergurgl as well.
    isMine: (piece: LaidPiece) =>
      piece.sid === sid && !(name === 'Obergurgl' && isHochgurgl(piece)),
  })),
  { id: 'r2718281', sid: 'a10000000003', name: 'Hochgurgl', isMine: isHochgurgl },
  { id: 'w1414213', sid: 'a10000000009', name: 'Kinderland Gamsgarten', isMine: isKinderland },
];

const round = (value: number, digits: number) => Number(value.toFixed(digits));

/**
 * The first point is written in full, the others as steps from the point before: 11.1200 47.0050
 * followed by 11.1230 47.0061 gives 111200, 470050, 30, 11.
 */
function asUnits(ring: readonly LonLat[]): number[] {
  // Rounding comes before subtracting, so that adding up the steps gives back each rounded point
  // and no error builds up along the ring.
  const points = ring.map((point) => point.map((degrees) => Math.round(UNITS * degrees)));
  return points.flatMap(([x, y], i) => (i ? [x - points[i - 1][0], y - points[i - 1][1]] : [x, y]));
}

/**
 * In the order west, south, east, north, which isIn reads too. Without places the bounds would be
 * infinite.
 */
function boxOf(places: readonly LonLat[]): GeoBox {
  const [lons, lats] = [places.map(([lon]) => lon), places.map(([, lat]) => lat)];
  const box = [Math.min(...lons), Math.min(...lats), Math.max(...lons), Math.max(...lats)];
  return box.map((degrees) => round(degrees, 4)) as unknown as GeoBox;
}

/** By kind: how many features, whatever their pieces, and their kilometres. */
function countsOf(pieces: readonly LaidPiece[]): Record<string, [count: number, km: number]> {
  const counts: Record<string, [number, number]> = {};
  for (const kind of new Set(pieces.map(({ feature }) => feature.kind))) {
    const alike = pieces.filter(({ feature }) => feature.kind === kind);
    const km = alike.reduce((sum, { line }) => sum + lengthM(line) / 1000, 0);
    // Features are told apart by identity, so all pieces of one must refer to the same object. A
    // lift in three pieces counts once, with the length of all three.
    counts[kind] = [new Set(alike.map(({ feature }) => feature)).size, round(km, 1)];
  }
  return counts;
}

const linesOf = (pieces: readonly LaidPiece[]) => pieces.map(({ line }) => line);

/**
 * Serves real resorts and made areas alike. Rings hold steps, whereas the ends hold four full
 * numbers for each lift piece: longitude and latitude of its first point, then of its last.
 */
function recordOf(
  { id, sid, name }: Pick<Resort, 'id' | 'sid' | 'name'>,
  lifts: readonly LaidPiece[],
  runs: readonly LaidPiece[],
  { rings, known }: { rings: readonly LonLat[][]; known?: { lon: number; lat: number } },
) {
  const bb = boxOf(rings.flat());
  const middle = [(bb[0] + bb[2]) / 2, (bb[1] + bb[3]) / 2].map((degrees) => round(degrees, 4));
  // Lifts keep their count and lose their kilometres.
  const liftCounts = Object.entries(countsOf(lifts)).map(([kind, [count]]) => [kind, count]);
  return {
    id,
    sid,
    name,
    c: known ? [known.lon, known.lat] : middle,
    bb,
    rings: rings.map(asUnits),
    runs: countsOf(runs),
    lifts: Object.fromEntries(liftCounts),
    ends: lifts.flatMap(({ line }) =>
      [line[0], line[line.length - 1]].flat().map((degrees) => Math.round(UNITS * degrees)),
    ),
  };
}

export function writeResorts(
  world: World,
  lifts: readonly LaidPiece[],
  runs: readonly LaidPiece[],
  made: readonly LaidSkiArea[],
): void {
  const all = [...lifts, ...runs];
  // A resort without a lift of its own is left out, even if it has runs.
  const resorts = RESORTS.filter(({ isMine }) => lifts.some(isMine)).map((resort) => {
    const { name, isMine } = resort;
    const rings = outlineOf(linesOf(all.filter(isMine)));
    // Looked up by name, as the sid would give Hochgurgl the position of Obergurgl.
    const known = SKI_AREAS.find((area) => area.name === name);
    return recordOf(resort, lifts.filter(isMine), runs.filter(isMine), { rings, known });
  });
  // Made areas are put together from moved outlines of laid ones. Each outline is worked out once
  // per sid, however many parts use it.
  const outlines = new Map<string, LonLat[][]>();
  for (const { sid } of made.flatMap(({ parts }) => parts)) {
    if (outlines.has(sid)) continue;
    outlines.set(sid, outlineOf(linesOf(all.filter((piece) => piece.sid === sid))));
  }
  const others = made.map((area) => {
    const rings = area.parts.flatMap(
      ({ sid, move }) => outlines.get(sid)?.map((ring) => ring.map(move)) ?? [],
    );
    return recordOf({ ...area, id: `s${area.sid}` }, area.lifts, area.runs, { rings, known: area });
  });
  for (const range of ['alps', 'pyrenees'] as const) {
    // The longitude of the record's centre decides the file.
    const areas = [...resorts, ...others].filter(({ c: [lon] }) => regionOfLon(lon) === range);
    writeJson(world, `places/skiareas/${range}.json`, { areas });
  }
}
