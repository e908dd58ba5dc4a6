// The files of roads, paths and car parks: a cell each, column by column.
import { cellSW } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { roadCellKey } from '../../client/geo/overlay-tiles.ts';
import { type RegionId, regionOfLon } from '../../client/geo/regions.ts';
import { exists, writeJson } from '../files.ts';
import { type NamedPoint, RANGES } from '../ground/lines.ts';
import { grain } from '../ground/noise.ts';
import { madeCells } from '../made-up/cells.ts';
import type { Size } from '../made-up/size.ts';
import { moveBetween } from '../made-up/spots.ts';
import { asSteps } from '../overlays/tiles.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { boundsAround, readTerrain } from '../ways/find-way.ts';
import { resample } from '../ways/smooth.ts';
import { CAR_PARKS, type CarPark } from './car-parks.ts';
import { layWay, PATH, ROAD, STEP_M, type Way } from './lay-way.ts';
import { layValley } from './valley-ways.ts';
import { MAPPED_WAYS, type MappedWay, ROAD_NAMES } from './way-map.ts';

const FOLDER = 'places/overlays/roads';
/** Written last. */
const LAST = `${FOLDER}/pyrenees/index.json`;

/** As far as the forecast's surroundings, west, south, east, north. */
const ZONES = { alps: [10.78, 46.75, 11.52, 47.16], pyrenees: [0.47, 42.52, 0.83, 42.87] } as const;

/**
 * The two kinds are told apart by whether there is a `way` key.
 */
type Task =
  { readonly valley: readonly NamedPoint[]; readonly road?: string } | { readonly way: MappedWay };

/**
 * Cuts valleys into stretches between neighbouring points, a task each: four points give up to
 * three tasks. A stretch counts only if both its ends are inside the zone.
 */
function plan(): Task[] {
  const valleys = RANGES.flatMap(({ id, valleys }) => {
    const [w, s, e, n] = ZONES[id];
    const isHere = ({ lon, lat }: NamedPoint) => lon > w && lon < e && lat > s && lat < n;
    return valleys.flatMap((valley) => {
      // Looked for along the whole valley, before it is cut, so that stretches whose own ends name
      // no road still get it. The first point with a road's name decides.
      const named = valley.find(({ name }) => name && ROAD_NAMES[name]);
      const road = named?.name && ROAD_NAMES[named.name];
      return valley.slice(1).flatMap((end, i) => {
        const part = [valley[i], end];
        return part.every(isHere) ? [{ valley: part, road }] : [];
      });
    });
  });
  return [...valleys, ...MAPPED_WAYS.map((way) => ({ way }))];
}

/**
 * The ground is read once for all stops, with 1200 metres around them, and each leg is then laid
 * on that same terrain.
 */
function lay(ground: Ground, { cls, name, stops }: MappedWay): Way {
  const terrain = readTerrain(ground, boundsAround(stops, 1200), STEP_M);
  const manner = cls.startsWith('p') ? PATH : ROAD;
  // Later legs lose their first point, as it is the stop at which the leg before ended.
  const line = stops
    .slice(1)
    .flatMap((stop, i) => layWay(terrain, stops[i], stop, manner).slice(i ? 1 : 0));
  return { cls, name, line };
}

interface NumberedWay extends Way {
  readonly id: number;
}

const FIRST_ID = 24_000_000;
/** Ways were mapped in no order that the map would show. */
const ID_STEPS = 977;
/** Further apart than any two of the sample's ways. */
const MADE_IDS = 700_000;

/** Each cell's ways or car parks. */
function byCell<Thing>(things: readonly Thing[], placesOf: (thing: Thing) => readonly LonLat[]) {
  // A way is listed once in a cell however many of its points are there, and whole in each cell
  // that it touches. Things keep their order, so ids still rise within a cell.
  const cells = new Map<string, Thing[]>();
  for (const thing of things) {
    const keys = new Set(placesOf(thing).map(([lon, lat]) => roadCellKey(lon, lat)));
    for (const key of keys) cells.set(key, [...(cells.get(key) ?? []), thing]);
  }
  return cells;
}

const indicesOf = (ways: readonly NumberedWay[], is: (way: NumberedWay) => boolean) =>
  ways.flatMap((way, i) => (is(way) ? [i] : []));

const isTrack = ({ cls }: Way) => /^[tf]/.test(cls);
/**
 * Drawn from the id and not from dice, so that a way is told alike in each cell it crosses. The
 * other seed below keeps the two answers apart.
 */
const isPrivate = (way: NumberedWay) => isTrack(way) && grain(way.id, 0, 5) < 0.06;
const isClosedToCars = (way: NumberedWay) => isTrack(way) && grain(way.id, 0, 6) < 0.7;

/**
 * Needs at least one way, for the first id. The others are told as differences: 24000000 and
 * 24001954 become `id0` 24000000 and `dids` [1954]. `lens` counts points, while `lines` has two
 * numbers for each, and `lens` is what parts the joined lines again.
 */
function waysTile(ways: readonly NumberedWay[]) {
  const names = [...new Set(ways.flatMap(({ name }) => name ?? []))];
  return {
    n: ways.length,
    id0: ways[0].id,
    dids: ways.slice(1).map(({ id }, i) => id - ways[i].id),
    cls: ways.map(({ cls }) => cls).join(''),
    lens: ways.map(({ line }) => line.length),
    lines: ways.flatMap(({ line }) => asSteps(line)),
    name_tab: names,
    name_ix: Object.fromEntries(
      ways.flatMap(({ name }, i) => (name ? [[i, names.indexOf(name)]] : [])),
    ),
    a: indicesOf(ways, isPrivate),
    mv: indicesOf(ways, isClosedToCars),
  };
}

/**
 * Names are told by their place in a list, and -1 stands for none. The positions pass through
 * `asSteps` as one line, two numbers each, so park 3 finds its own at 6 and 7; the rows must keep
 * that order.
 */
function carParksTile(parks: readonly CarPark[]) {
  const names = [...new Set(parks.flatMap(({ name }) => name ?? []))];
  const lifts = [...new Set(parks.flatMap(({ near }) => near ?? []))];
  const steps = asSteps(parks.map(({ at }) => at));
  return {
    pk: parks.map(({ flags, spaces, size, name = '', near = '' }, i) => [
      steps[2 * i],
      steps[2 * i + 1],
      flags,
      spaces,
      names.indexOf(name),
      size,
      lifts.indexOf(near),
    ]),
    pk_names: names,
    pk_near: lifts,
  };
}

/** They have the ways and car parks of other cells, in the same places. */
function addMadeCells(
  size: Size,
  range: RegionId,
  roads: Map<string, NumberedWay[]>,
  stops: Map<string, CarPark[]>,
): void {
  // Taken before the loop adds to `roads`, so that copies do not become models in their turn.
  const models = [...roads.keys()];
  const cells = madeCells(size).filter((cell) => regionOfLon(cellSW(cell)[0]) === range);
  for (const [i, cell] of cells.entries()) {
    // Cells that already have something of their own stay as they are.
    if (roads.has(cell) || stops.has(cell)) continue;
    // Models are taken in turn: with three of them, the cell at index 4 copies the one at index 1.
    const model = models[i % models.length];
    const move = moveBetween(cellSW(model), cellSW(cell));
    // The first copy is already shifted, to keep clear of the models' ids. The blocks stay apart
    // for up to 717 ways, as the last of those is 716 * 977 = 699532 above the first.
    const shift = MADE_IDS * (i + 1);
    const ways = roads.get(model) ?? [];
    const copy = (way: NumberedWay) => ({ ...way, id: way.id + shift, line: way.line.map(move) });
    roads.set(cell, ways.map(copy));
    // Car parks are copied along with a model's ways; a cell that has car parks but no ways is no
    // model.
    const parks = stops.get(model)?.map((park) => ({ ...park, at: move(park.at) }));
    if (parks) stops.set(cell, parks);
  }
}

function write(world: World, range: RegionId, ways: NumberedWay[], parks: CarPark[]): void {
  // A straight piece can cross a cell without having a point in it, so cells are found from points
  // set closer along the line. The line that is written stays as it was.
  const roads = byCell(ways, ({ line }) => resample(line, 30));
  const stops = byCell(parks, ({ at }) => [at]);
  addMadeCells(world.size, range, roads, stops);
  // Both maps count, since a cell may have car parks and no road; it then says `n: 0` and has no
  // columns of ways.
  const tiles = [...new Set([...roads.keys(), ...stops.keys()])].sort().map((key) => {
    const here = roads.get(key);
    const tile = {
      ...(here ? waysTile(here) : { n: 0 }),
      ...(stops.has(key) && carParksTile(stops.get(key) ?? [])),
    };
    return [key, { bytes: writeJson(world, `${FOLDER}/${range}/${key}.json`, tile) }];
  });
  writeJson(world, `${FOLDER}/${range}/index.json`, {
    format: 'columnar-v1',
    tiles: Object.fromEntries(tiles),
  });
}

export const roadFiles: Stage<Task, Way[]> = {
  name: 'roads and paths',
  // `LAST` is the index of the Pyrenees, the final write of `finish`, so the Alps must stay first
  // in the loop there.
  plan: (world) => (exists(world, LAST) ? [] : plan()),
  run: (task, _, ground) =>
    'way' in task ? [lay(ground, task.way)] : layValley(ground, task.valley, task.road),
  finish(found, world) {
    // Nothing was planned, so the files are there already; going on would write over them with
    // empty ones.
    if (!found.length) return;
    // Ids follow the order of the tasks and are given before the ranges are parted, so no two ways
    // share one.
    const ways = found.flat().map((way, i) => ({ ...way, id: FIRST_ID + ID_STEPS * i }));
    for (const range of ['alps', 'pyrenees'] as const) {
      write(
        world,
        range,
        ways.filter(({ line: [[lon]] }) => regionOfLon(lon) === range),
        CAR_PARKS.filter(({ at: [lon] }) => regionOfLon(lon) === range),
      );
    }
  },
};
