// The picture services: aerial tiles, satellite tiles and six countries' orthophotos, painted from
// the sample's own ground and kept once painted.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { cellOf } from '../../client/geo/frame.ts';
import { key, type Tile, tileBounds } from '../../client/geo/mercator.ts';
import { encodePng } from '../formats/png.ts';
import { type Look, PICTURE_PX } from '../pictures/paint.ts';
import type { StandIn } from './stand-ins.ts';

/** Painted as PNG bytes. */
export type Painter = (tile: Tile, look: Look) => Promise<Uint8Array>;

/** Readers decode by content, so the names may say JPEG. */
export const picture = (bytes: Uint8Array) =>
  new Response(bytes as Uint8Array<ArrayBuffer>, {
    headers: { 'content-type': 'image/png', 'cache-control': 'max-age=86400' },
  });

/**
 * A function, not one shared response, because a response's body can be read only once.
 */
export const missing = () => new Response('no tile', { status: 404 });

/**
 * Wraps a painter in another of the same type that looks for the picture on disk before it paints.
 * Requests for one picture that come while it is being read or painted share a single promise.
 */
export function keepPainted(paint: Painter, folder: string): Painter {
  const painting = new Map<string, Promise<Uint8Array>>();
  async function read(tile: Tile, look: Look): Promise<Uint8Array> {
    const file = join(folder, look, `${key(...tile)}.png`);
    // A failed read of whatever kind counts as not painted yet. A kept file is returned as it is,
    // even if the painter would now draw something else.
    const kept = await readFile(file).catch(() => null);
    if (kept) return kept;
    const bytes = await paint(tile, look);
    // Writing a file does not create its folders, so they have to be there first.
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, bytes);
    return bytes;
  }
  return async (tile, look) => {
    const name = `${look} ${key(...tile)}`;
    // Nothing is awaited between this look into the map and the entry below, so two requests
    // cannot both start the same painting.
    const running = painting.get(name) ?? read(tile, look);
    painting.set(name, running);
    try {
      return await running;
    } finally {
      // Also after a failure, or the rejected promise would stay and answer later requests for
      // this picture.
      painting.delete(name);
    }
  };
}

/**
 * A level z has 2 ** z columns and rows, so level 1 knows only 0 and 1. Numbers that could not be
 * read are NaN, which fails these comparisons.
 */
const isTile = ([z, x, y]: Tile, deepest: number) =>
  z >= 0 && z <= deepest && x >= 0 && y >= 0 && x < 2 ** z && y < 2 ** z;

/** One digit a level: the column's bit plus twice the row's. */
function fromQuadkey(quadkey: string): Tile {
  // "120" goes from [0, 0] to column 1, row 0, then 2 and 1, then 4 and 2, which gives the tile
  // [3, 4, 2]. One bit a digit keeps both below 2 ** length, so isTile is not needed here.
  let [x, y] = [0, 0];
  for (const digit of quadkey) {
    x = 2 * x + (Number(digit) & 1);
    y = 2 * y + (Number(digit) >> 1);
  }
  return [quadkey.length, x, y];
}

/** Here the aerial service may say that it has no picture. */
const BARE_CELL = 'E0108_N0468';

function aerial(paint: Painter): StandIn {
  const tileOfUrl = ({ pathname }: URL) =>
    fromQuadkey(/^\/tiles\/a([0-3]+)\.jpeg$/.exec(pathname)?.[1] ?? '');
  const answer = async (url: URL) => picture(await paint(tileOfUrl(url), 'aerial'));
  return {
    name: 'aerial',
    // The limit of 19 levels is kept here alone; the pattern in tileOfUrl takes a key of any
    // length.
    isAsked: ({ pathname }) => /^\/tiles\/a[0-3]{1,19}\.jpeg$/.test(pathname),
    answer,
    // The picture is sent even where the service says it has none: only the header tells. The
    // tile's middle decides, so a large tile that merely touches the bare cell is left unmarked.
    async special(url) {
      const { w, s, e, n } = tileBounds(...tileOfUrl(url));
      const response = await answer(url);
      if (cellOf((w + e) / 2, (s + n) / 2) !== BARE_CELL) return response;
      response.headers.set('X-VE-Tile-Info', 'no-tile');
      // Without this a page from another origin could not read the header above.
      response.headers.set('Access-Control-Expose-Headers', 'X-VE-Tile-Info');
      return response;
    },
  };
}

interface Service {
  name: string;
  /** Its groups are named z, x and y. */
  path: RegExp;
  deepest: number;
  paint: (tile: Tile) => Promise<Uint8Array>;
  special(): Response;
}

function byNumbers({ name, path, deepest, paint, special }: Service): StandIn {
  return {
    name,
    // Some services carry the tile's numbers in the query, so path and query are matched as one
    // text.
    isAsked: ({ pathname, search }) => path.test(pathname + search),
    async answer({ pathname, search }) {
      // Taken by name, because some services write the row before the column.
      const { z, x, y } = path.exec(pathname + search)?.groups ?? {};
      const tile: Tile = [Number(z), Number(x), Number(y)];
      return isTile(tile, deepest) ? picture(await paint(tile)) : missing();
    },
    special: async () => special(),
  };
}

/** A JPEG this small is a service's way of saying that it has nothing here. */
const tinyPicture = () =>
  new Response(new Uint8Array(700), { headers: { 'content-type': 'image/jpeg' } });

/**
 * Three bytes a pixel, encoded once on loading and shared by the countries without a look of their
 * own.
 */
const grey = encodePng(
  new Uint8Array(3 * PICTURE_PX * PICTURE_PX).fill(128),
  PICTURE_PX,
  PICTURE_PX,
  3,
);

/**
 * Where the look is null, tiles within the deepest level are plain grey and the painter is not
 * called.
 */
const COUNTRIES: readonly (readonly [
  name: string,
  path: RegExp,
  deepest: number,
  look: Look | null,
])[] = [
  [
    'austria',
    /^\/basemap\/bmaporthofoto30cm\/normal\/google3857\/(?<z>\d+)\/(?<y>\d+)\/(?<x>\d+)\.jpeg$/,
    19,
    'austria',
  ],
  [
    'italybz',
    /^\/mapproxy\/root\/wmts\/p_bz-Orthoimagery:Aerial-2023-RGB\/EPSG_3857\/(?<z>\d+)\/(?<x>\d+)\/(?<y>\d+)\.png$/,
    19,
    'italybz',
  ],
  [
    'swisstopo',
    /^\/1\.0\.0\/ch\.swisstopo\.swissimage\/default\/current\/3857\/(?<z>\d+)\/(?<x>\d+)\/(?<y>\d+)\.jpeg$/,
    20,
    null,
  ],
  ['bavaria', /^\/wmts\/by_dop\/smerc\/(?<z>\d+)\/(?<x>\d+)\/(?<y>\d+)$/, 19, null],
  [
    'bw-dop20',
    /^\/owsproxy\/ows\/WMTS_LGL-BW_ATKIS_DOP_20_C\?.*TILEMATRIX=GoogleMapsCompatible:(?<z>\d+)&TILEROW=(?<y>\d+)&TILECOL=(?<x>\d+)$/,
    19,
    null,
  ],
  ['ign', /^\/wmts\?.*TILEMATRIX=(?<z>\d+)&TILEROW=(?<y>\d+)&TILECOL=(?<x>\d+)$/, 19, null],
];

export function pictureServices(paint: Painter): StandIn[] {
  return [
    aerial(paint),
    byNumbers({
      name: 'satellite',
      path: /^\/wmts\/1\.0\.0\/s2cloudless-2025_3857\/default\/g\/(?<z>\d+)\/(?<y>\d+)\/(?<x>\d+)\.jpg$/,
      deepest: 13,
      paint: (tile) => paint(tile, 'satellite'),
      special: missing,
    }),
    ...COUNTRIES.map(([name, path, deepest, look]) =>
      byNumbers({
        name,
        path,
        deepest,
        paint: look ? (tile) => paint(tile, look) : async () => grey,
        special: tinyPicture,
      }),
    ),
  ];
}
