// The files of huts and toilets.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { roadCellKey, tileKey } from '../../client/geo/overlay-tiles.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { exists, writeJson } from '../files.ts';
import { asSteps } from '../overlays/tiles.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { HUTS_ON_MAP, madeHuts, type SampleHut } from './huts.ts';
import { madeToilets, TOILETS, type Toilet } from './toilets.ts';

/**
 * Writes the huts and the toilets as JSON files, one for each square of the map, with an index for
 * each mountain range. `run` hands both kinds to `write`, which sorts them by range and square,
 * lets `hutsTile` or `toiletsTile` shape a square's content, and writes the index after its
 * squares. Huts go first and the Pyrenees come second, so the index named by `LAST` ends the work.
 * `plan` looks for that one file alone, so the order must stay as it is.
 */
const FOLDER = 'places/overlays';
/** Written last. */
const LAST = `${FOLDER}/wc/pyrenees/index.json`;
/**
 * The Pyrenees must stay at the end, because `LAST` lies in their folder.
 */
const RANGES = ['alps', 'pyrenees'] as const;

interface Mapped {
  readonly at: LonLat;
}

/** Writes a file for each square with its things, and an index for each range. */
function write<Thing extends Mapped>(
  world: World,
  kind: string,
  things: readonly Thing[],
  keyOf: (lon: number, lat: number) => string,
  tileOf: (things: readonly Thing[], key: string) => object,
  extra: Readonly<Record<string, object>> = {},
): void {
  for (const range of RANGES) {
    // The longitude alone decides the range.
    const here = things.filter(({ at: [lon] }) => regionOfLon(lon) === range);
    const squares = new Map<string, Thing[]>();
    for (const thing of here) {
      const key = keyOf(...thing.at);
      // Things keep their order within a square, so the same input gives the same file.
      squares.set(key, [...(squares.get(key) ?? []), thing]);
    }
    // Extra tiles go to the Alps alone, after the real ones; in the index a later entry with the
    // same key wins.
    const files = [
      ...[...squares].map(([key, some]) => [key, tileOf(some, key)] as const),
      ...(range === 'alps' ? Object.entries(extra) : []),
    ];
    // The index needs what `writeJson` returns for each tile, so the tiles are written before it.
    const tiles = files.map(([key, tile]) => [
      key,
      { bytes: writeJson(world, `${FOLDER}/${kind}/${range}/${key}.json`, tile) },
    ]);
    writeJson(world, `${FOLDER}/${kind}/${range}/index.json`, {
      region: range,
      kind,
      built: world.today,
      tiles: Object.fromEntries(tiles),
    });
  }
}

/**
 * Takes the ground first and returns the function that `write` calls for each square. `pts` and
 * `huts` come from the same list in the same order, so that a point and its record can be matched
 * by position.
 */
const hutsTile = (ground: Ground) => (huts: readonly SampleHut[], tile: string) => ({
  tile,
  counts: { huts: huts.length },
  pts: asSteps(huts.map(({ at }) => at)),
  // Nobody has measured the one without a name.
  huts: huts.map(({ at, record }) =>
    record.n ? { ...record, e: Math.round(ground.heightM(...at)) } : record,
  ),
});

/** Texts stand once in a table; -1 is none. */
function texts(things: readonly Toilet[], read: (thing: Toilet) => string | undefined) {
  // A missing text adds nothing to the table, and a repeated one stands once, at its first place.
  // If three toilets have no hours, "Jun-Sep" and "Jun-Sep", the table has one entry and their
  // numbers are -1, 0 and 0.
  const table = [...new Set(things.flatMap((thing) => read(thing) ?? []))];
  return { table, at: (thing: Toilet) => table.indexOf(read(thing) ?? '') };
}

/**
 * Each row holds two steps of position, the flags, then the places of name, operator, hours and
 * ski area in their tables. `asSteps` gives one flat list, so toilet 3 finds its pair at 6 and 7.
 */
function toiletsTile(toilets: readonly Toilet[]) {
  const steps = asSteps(toilets.map(({ at }) => at));
  const names = texts(toilets, ({ name }) => name);
  const ops = texts(toilets, ({ operator }) => operator);
  const hours = texts(toilets, (toilet) => toilet.hours);
  const ski = texts(toilets, ({ skiArea }) => skiArea);
  return {
    pts: toilets.map((toilet, i) => [
      steps[2 * i],
      steps[2 * i + 1],
      toilet.flags,
      ...[names, ops, hours, ski].map(({ at }) => at(toilet)),
    ]),
    names: names.table,
    ops: ops.table,
    hours: hours.table,
    ski: ski.table,
  };
}

export const signFiles: Stage<null, null> = {
  name: 'huts and toilets',
  // There is a single job without data of its own, hence one `null`, or an empty list once the
  // last file exists.
  plan: (world) => (exists(world, LAST) ? [] : [null]),
  run(_, world, ground) {
    write(world, 'huts', [...HUTS_ON_MAP, ...madeHuts(world.size)], tileKey, hutsTile(ground));
    // An empty square is listed too, and too short to be read.
    const toilets = [...TOILETS, ...madeToilets(world.size)];
    write(world, 'wc', toilets, roadCellKey, toiletsTile, { E0112_N0472: { pts: [] } });
    return null;
  },
};
