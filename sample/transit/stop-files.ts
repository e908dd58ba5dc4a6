// The files of stops, half a degree each. The Pyrenees have none yet.
import { tileKey } from '../../client/geo/overlay-tiles.ts';
import { exists, writeJson } from '../files.ts';
import type { Stage } from '../stage.ts';
import { madeStops, type SampleStop, TRANSIT_STOPS } from './stop-map.ts';

const FOLDER = 'places/overlays/transit/alps';
/** Written last. */
const INDEX = `${FOLDER}/index.json`;
/** When the map was read. */
const BUILT = '2026-12-05T03:10:00Z';

/**
 * Packs stops into rows of numbers and short codes, with each distinct text stored once in a table
 * beside them. Empty texts are left out of the tables, so `indexOf` gives -1 for a stop without a
 * name, lines or operator.
 */
function tileOf(stops: readonly SampleStop[]) {
  const textsOf = (of: (stop: SampleStop) => string) => [
    ...new Set(stops.map(of).filter((text) => text)),
  ];
  const names = textsOf(({ name }) => name);
  const routes = textsOf(({ lines }) => lines);
  const ops = textsOf(({ operator }) => operator);
  // Longitude comes first, then latitude, in whole hundred-thousandths of a degree: 11.4005
  // becomes 1140050. Readers depend on this order of columns.
  const rows = stops.map(({ at, kind, tier, name, lines, operator }) => [
    ...at.map((deg) => Math.round(1e5 * deg)),
    kind,
    tier,
    names.indexOf(name),
    routes.indexOf(lines),
    ops.indexOf(operator),
  ]);
  return { stops: rows, names, routes, ops };
}

export const transitFiles: Stage<true, null> = {
  name: 'stops',
  // As the index is written last, a run that broke off leaves none, and all tiles are written
  // again.
  plan: (world) => (exists(world, INDEX) ? [] : [true]),
  run(_, world) {
    const stops = [...TRANSIT_STOPS, ...madeStops(world.size)];
    const keys = [...new Set(stops.map(({ at }) => tileKey(...at)))].sort();
    const tiles = keys.map((key) => {
      const here = stops.filter(({ at }) => tileKey(...at) === key);
      const tile = { tile: key, ...tileOf(here) };
      return [key, { bytes: writeJson(world, `${FOLDER}/${key}.json`, tile) }];
    });
    writeJson(world, INDEX, { built: BUILT, tiles: Object.fromEntries(tiles) });
    return null;
  },
};
