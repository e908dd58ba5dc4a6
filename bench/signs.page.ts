// Runs in the page: all kinds of signs on humped ground, while the camera pans over them.
import { fakeLineApi } from '../client/extras/lines/fake-line-api.ts';
import { createMapSigns, type MapSignsApi } from '../client/extras/map-signs.ts';
import { PK } from '../client/extras/roads/road-tile.ts';
import { RoadsLayer } from '../client/extras/roads/roads-layer.ts';
import { WC } from '../client/extras/toilets/toilet-tile.ts';
import * as toilets from '../client/extras/toilets/toilets.ts';
import type { LonLat } from '../client/geo/lon-lat.ts';
import { noLabels } from '../client/map/map-alone.ts';
import { createMapSheets } from '../client/places/map-sheets.ts';
import { grain } from '../sample/ground/noise.ts';
import { groundAround } from './lab/humped-ground.ts';

const MIDDLE: LonLat = [11.25, 47.25];
const VIEW_M = 6000;
const FRAMES = 200;
const STEP_M = 5;
/** Half the sides of the ground in view, in degrees. */
const [EAST, NORTH] = [0.03, 0.02];

/**
 * The position in this list ties a kind to its canvas and its sheet, which are looked up by index
 * further down.
 */
const KINDS = ['huts', 'transit', 'webcams', 'wc', 'roads'] as const;

/**
 * Sorts the given array in place. With an even count it takes the upper of the two middle values:
 * index 100 of 200.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** The first point, then the steps from point to point, as tiles have them. */
const asSteps = (points: readonly LonLat[]) =>
  points.flatMap(([lon, lat], i) => {
    // The first point has none before it and is measured from zero, so it comes out whole: 11.25,
    // 47.25 and then 11.26, 47.24 become 1125000, 4725000, 1000, -1000.
    const [west, south] = points[i - 1] ?? [0, 0];
    return [Math.round(1e5 * (lon - west)), Math.round(1e5 * (lat - south))];
  });

/** So many of each kind, all in view. */
function filesWith(count: number): ReadonlyMap<string, unknown> {
  // A grain of 0.5 lies on the middle and a grain of 0 on the western or southern edge of the
  // view. The seed keeps the kinds from lying on the same points.
  const spread = (seed: number): LonLat[] =>
    Array.from({ length: count }, (_, i) => [
      MIDDLE[0] + (grain(i, 0, seed) - 0.5) * 2 * EAST,
      MIDDLE[1] + (grain(i, 1, seed) - 0.5) * 2 * NORTH,
    ]);
  const rows = (seed: number, flags: number) => {
    const steps = asSteps(spread(seed));
    // The positions come from `steps`, where point i has its two numbers at 2i and 2i + 1. The
    // second spread only supplies the number of rows.
    return spread(seed).map((_, i) => [steps[2 * i], steps[2 * i + 1], flags]);
  };
  const folder = './places/overlays';
  // The key has to be the one in the path of the tile's file below, as the index is what names
  // that tile.
  const index = (key: string) => ({ tiles: { [key]: { bytes: 1000 } } });
  return new Map<string, unknown>([
    [`${folder}/huts/alps/index.json`, index('E0110_N0470')],
    [
      `${folder}/huts/alps/E0110_N0470.json`,
      {
        pts: asSteps(spread(1)),
        huts: spread(1).map((_, i) => ({ k: 'scbe'[i % 4], n: `Hut ${i}`, b: i, w: i % 2 })),
      },
    ],
    [`${folder}/transit/alps/index.json`, index('E0110_N0470')],
    [
      `${folder}/transit/alps/E0110_N0470.json`,
      {
        stops: spread(2).map(([lon, lat], i) => [
          lon * 1e5,
          lat * 1e5,
          'RHTBC'[i % 5],
          2 + (i % 3),
        ]),
      },
    ],
    [
      './places/webcams_alps.json',
      { webcams: spread(3).map(([lon, lat], i) => ({ slug: `${i}`, lon, lat, azimuth: i })) },
    ],
    [`${folder}/wc/alps/index.json`, index('E0112_N0472')],
    [`${folder}/wc/alps/E0112_N0472.json`, { pts: rows(4, WC.SKI) }],
    [`${folder}/roads/alps/index.json`, index('E0112_N0472')],
    [`${folder}/roads/alps/E0112_N0472.json`, { n: 0, pk: rows(5, PK.PR) }],
  ]);
}

/** Median milliseconds a frame. */
export async function panOverSigns(count: number): Promise<number> {
  // Loads all layers through fakes, then pans twice and returns the median of the second pass.
  // Only the real choosing and painting of the signs is timed.
  const { merc, camera, frame } = await groundAround(MIDDLE);
  const fake = fakeLineApi(MIDDLE, VIEW_M);
  const files = filesWith(count);
  const ground = {
    shared: { exag: { value: 1 }, fogNear: { value: 1e6 }, fogFar: { value: 2e6 } },
    surface: merc,
    drawnRev: 0,
    finestHeightAt: merc.finestHeightAt.bind(merc),
    sightHeightAt: merc.sightHeightAt.bind(merc),
  };
  const canvases = KINDS.map(() => document.createElement('canvas'));
  const sheets = canvases.flatMap((canvas) => createMapSheets([canvas]));
  const api = {
    ...fake,
    camera,
    // The frame and the ground are handed over as functions, though both stay the same objects
    // throughout.
    frame: () => frame,
    ts: () => ground,
    // An unknown address answers with an empty object and not with an error, so a wrong path in
    // `filesWith` shows itself only in the check for empty canvases at the end.
    read: async (url: string) => files.get(url) ?? {},
    reporting: () => false,
    labels: noLabels(),
    toast: () => {},
    card: { open: () => {}, close: () => false, panelClosed: () => {} },
    weather: { show: () => {}, close: () => {} },
    matchView: () => {},
    sheetOf: (id: (typeof KINDS)[number]) => sheets[KINDS.indexOf(id)],
    ownSigns: new Map([['wc', toilets]]),
  } as unknown as MapSignsApi;
  // The roads layer reads from the same made files, and its `files` are handed to the signs, so it
  // must exist before they do.
  const roads = new RoadsLayer({ api: { ...fake, read: api.read }, mode: 'roads' });
  const signs = createMapSigns({ ...api, roadFiles: roads.files });
  roads.setOn(true);
  for (const kind of KINDS) signs.setOn(kind, true);
  // Time is faked here, so whatever the layers put off runs only when this clock moves. They have
  // to be switched on before it does.
  await fake.clock.advance(1000);

  const { x } = camera.position;
  const update = (i: number): number => {
    // With 200 frames of 5 m the camera goes from 500 m west of its starting point to 495 m east
    // of it. Each place is reckoned from the start, so a second pass repeats the first exactly.
    camera.position.x = x + (i - FRAMES / 2) * STEP_M;
    // No renderer runs here that would bring the camera's matrices up to date, so it is done by
    // hand, before the clock starts.
    camera.updateMatrixWorld();
    const startMs = performance.now();
    signs.update(innerWidth, innerHeight);
    // Painting belongs to the cost of a frame, so all sheets are drawn within the measured time.
    for (const sheet of sheets) sheet.paint(innerWidth, innerHeight);
    return performance.now() - startMs;
  };
  // The first pass warms up the code, and only the second is used.
  const times = [1, 2].map(() => Array.from({ length: FRAMES }, (_, i) => update(i)));
  // A kind whose canvas has no width was not drawn. Failing is better than reporting a low time
  // for signs that never appeared.
  const empty = KINDS.filter((_, i) => !canvases[i].width);
  if (empty.length) throw new Error(`no ${empty} in view`);
  return median(times[1]);
}
