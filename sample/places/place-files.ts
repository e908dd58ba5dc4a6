// The files that the map's names and the search read: Tyrol's own list, the rest of each range in squares of
// half a degree, and what is named from far out.
import { normalizeSearchText } from '../../client/core/search-text.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import type { PlaceTable } from '../../client/places/files/place-table.ts';
import { exists, writeJson } from '../files.ts';
import { skiAreas } from '../pistes/made-areas.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { farTier, gazetteer, type SamplePlace } from './gazetteer.ts';
import { madePlaces } from './made-places.ts';
import { OTHER_NAMES } from './other-names.ts';

/** Written last. */
const LAST = 'places/overview_ranges.json';

/** Tyrol ends at the main ridge in the south, as longitude and latitude, and roughly on its other sides. */
const BORDER = [
  [10.4, 46.87],
  [10.73, 46.8],
  [11.02, 46.785],
  [11.097, 46.9],
  [11.154, 46.96],
  [11.34, 46.98],
  [11.9, 46.98],
] as const;
/**
 * West and east are the longitudes of the first and last point of `BORDER`. Move them together, or
 * `isInCore` may look for a stretch of border that is not there.
 */
const TYROL = { west: 10.4, east: 11.9, north: 47.42 };

/**
 * Made places bring their own answer. For others the border's latitude is worked out on the
 * straight line between its two nearest points: at longitude 10.565, halfway from 10.4 to 10.73,
 * it is 46.835, and a place at or north of that is in the core.
 */
function isInCore({ lon, lat, isInCore: isTold }: SamplePlace): boolean {
  if (isTold !== undefined) return isTold;
  // This must come before the search below: at the west end itself the index would be 0, beyond
  // the east end -1, and neither has a point before it to draw a line from.
  if (lon <= TYROL.west || lon >= TYROL.east || lat >= TYROL.north) return false;
  const at = BORDER.findIndex(([east]) => lon <= east);
  const [[lon0, lat0], [lon1, lat1]] = [BORDER[at - 1], BORDER[at]];
  return lat >= lat0 + ((lat1 - lat0) * (lon - lon0)) / (lon1 - lon0);
}

/**
 * The order of the keys is the order of the columns in the file.
 */
type Columns<Row> = Readonly<Record<string, (row: Row) => unknown>>;

/**
 * Names and values come from the same object in the same order, so they stay in step. A missing
 * value is written as 0, which readers cannot tell from a true 0; an empty string stays as it is.
 */
const table = <Row>(columns: Columns<Row>, rows: readonly Row[]): PlaceTable => ({
  fields: Object.keys(columns),
  items: rows.map((row) => Object.values(columns).map((read) => read(row) ?? 0)),
});

/**
 * The place's own name comes first, then those in other languages. It asks for no more than a
 * name, so ski areas can use it too.
 */
const terms = ({ name }: { name: string }) =>
  [name, ...(OTHER_NAMES.get(name) ?? [])].map(normalizeSearchText).join('|');

const FACTS: Columns<SamplePlace> = {
  name: (place) => place.name,
  kind: (place) => place.kind,
  lat: (place) => place.lat,
  lon: (place) => place.lon,
  ele: (place) => place.ele,
  tier: (place) => place.tier,
  // Without the empty string, `table` would put the number 0 into a column of text.
  wd: (place) => place.wd ?? '',
  prom: (place) => place.prom,
  iso_km: (place) => place.iso_km,
};

/** Readers find columns by their names, so here they stand in another order, beside one nobody reads. */
const CORE: Columns<SamplePlace> = { source: () => 'sample', ...FACTS, name: FACTS.name, terms };

const SEARCHED: Columns<SamplePlace> = {
  name: FACTS.name,
  terms,
  kind: FACTS.kind,
  tier: FACTS.tier,
  lat: FACTS.lat,
  lon: FACTS.lon,
};

/**
 * The lower edge of the half degree, in tenths of a degree: 46.8 gives 5 * 93 = 465. Rounding
 * down, not towards zero, keeps squares west of Greenwich apart from those east of it: -0.3 gives
 * -5, while 0.3 gives 0.
 */
const half = (degrees: number) => 5 * Math.floor(2 * degrees);
const tenths = (value: number) => String(Math.abs(value)).padStart(4, '0');
/**
 * Longitude 10.9 and latitude 46.8 give E0105_N0465. The sign of a longitude goes into its letter;
 * latitudes have a fixed N, so places must lie north of the equator.
 */
const tileKey = ({ lon, lat }: SamplePlace) =>
  `${lon < 0 ? 'W' : 'E'}${tenths(half(lon))}_N${tenths(half(lat))}`;

/**
 * Writes one range: its squares, then their index with the size in bytes that each write returned,
 * then one search list across the squares, and the ski areas of the same region.
 */
function writeRange(world: World, id: 'alps' | 'pyrenees', places: readonly SamplePlace[]): void {
  const folder = `places/regions/${id}`;
  const tiles: Record<string, { bytes: number }> = {};
  for (const key of new Set(places.map(tileKey))) {
    const rows = places.filter((place) => tileKey(place) === key);
    tiles[key] = { bytes: writeJson(world, `${folder}/${key}.json`, table(FACTS, rows)) };
  }
  // Listed, and too small to be worth a read.
  const empty = id === 'alps' ? 'E0120_N0480' : 'E0030_N0415';
  // For the Alps this is the square from 12 to 12.5 degrees east and 48 to 48.5 north. It has to
  // be in `tiles` before the index is written.
  tiles[empty] = { bytes: writeJson(world, `${folder}/${empty}.json`, { fields: [], items: [] }) };
  writeJson(world, `${folder}/index.json`, { tiles });
  writeJson(world, `${folder}/search.json`, table(SEARCHED, places));
  writeJson(
    world,
    `places/ski_areas_${id}.json`,
    table(
      {
        name: (area) => area.name,
        // An area's own search words replace those made from its name; they are not added to them.
        terms: (area) => area.terms ?? terms(area),
        kind: () => 'ski',
        lat: (area) => area.lat,
        lon: (area) => area.lon,
        ele: (area) => area.ele,
        tier: (area) => area.tier,
        sid: (area) => area.sid,
        km: (area) => area.km,
        nl: (area) => area.nl,
      },
      skiAreas(world.size).filter(({ lon }) => regionOfLon(lon) === id),
    ),
  );
}

/**
 * The tier here is the one for the far view, not the place's own. Valleys get no height at all,
 * rather than the 0 that a table would show.
 */
const curated = (places: readonly SamplePlace[]) =>
  places.map((place) => {
    const { name, kind, lat, lon, ele } = place;
    return { name, kind, lat, lon, ...(kind !== 'valley' && { ele }), tier: farTier(place) };
  });

/**
 * Longitude stands before latitude here, the other way round than in the tables.
 */
const OVERVIEW_RANGES = {
  alps: [
    ['Mont-Blanc', 6.9, 45.88, 2],
    ['Walliser Alpen', 7.6, 45.97, 1],
    ['Berner Alpen', 7.8, 46.5, 1],
    ['Glarner Alpen', 9, 46.9, 2],
    ['Lepontische Alpen', 8.72, 46.43, 2],
    ['Rätikon', 9.8, 47.05, 2],
    ['Bernina', 9.96, 46.39, 2],
    ['Bergamasker Alpen', 9.76, 46, 2],
    ['Ortler-Alpen', 10.55, 46.49, 2],
    ['Adamello', 10.5, 46.15, 2],
    ['Allgäuer Alpen', 10.3, 47.4, 2],
    ['Ötztaler Alpen', 10.84, 46.81, 1],
    ['Zillertaler Alpen', 11.89, 47.02, 2],
    ['Karwendel', 11.44, 47.41, 2],
    ['Dolomiten', 11.9, 46.5, 1],
    ['Hohe Tauern', 12.7, 47.11, 1],
    ['Berchtesgadener Alpen', 12.95, 47.56, 2],
    ['Niedere Tauern', 14.2, 47.33, 1],
    ['Karnische Alpen', 13, 46.61, 2],
    ['Julische Alpen', 13.76, 46.4, 1],
    ['Grajische Alpen', 7.3, 45.5, 1],
    ['Cottische Alpen', 7, 44.7, 1],
    ['Dauphiné', 6.3, 44.95, 1],
    ['Seealpen', 7.1, 44.2, 1],
    ['Jura', 6, 46.7, 2],
    ['Vercors', 5.5, 44.95, 2],
  ],
  pyrenees: [
    ['Pirineos Occidentales', -0.76, 42.93, 1],
    ['Pirineos Centrales', 0.4, 42.71, 1],
    ['Pirineos Orientales', 2.3, 42.47, 1],
  ],
};

export const placeFiles: Stage<null, null> = {
  name: 'places',
  // There is one task or none. As `LAST` is the sign that all is done, a run that broke off
  // halfway is done again from the start.
  plan: (world) => (exists(world, LAST) ? [] : [null]),
  run(_, world: World, ground: Ground) {
    const all = [...gazetteer(ground), ...madePlaces(world.size, ground)];
    // Cities are kept out of the core list, the squares and the search, but the far labels below
    // are taken from `all` and may still name them.
    const places = all.filter(({ isCity }) => !isCity);
    const isAlpine = ({ lon }: SamplePlace) => regionOfLon(lon) === 'alps';
    writeJson(world, 'places/tirol_places.json', table(CORE, places.filter(isInCore)));
    // The same test decides both ways, so a place is either in the core list or in the rest. What
    // is not alpine goes to the Pyrenees, so none of the rest is dropped.
    const rest = places.filter((place) => !isInCore(place));
    writeRange(world, 'alps', rest.filter(isAlpine));
    writeRange(
      world,
      'pyrenees',
      rest.filter((place) => !isAlpine(place)),
    );
    writeJson(world, 'places/curated_labels.json', {
      version: 1,
      note: 'What the map names from far out.',
      items: curated(all.filter(({ isFar }) => isFar)),
    });
    // Keep this after all other writes, since `plan` takes its presence to mean that they
    // succeeded.
    writeJson(world, LAST, { regions: OVERVIEW_RANGES });
    return null;
  },
};
