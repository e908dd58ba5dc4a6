// The pictures of the Earth that the globe wears: the whole of it, and sharper ones around the ranges.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { exists, sha256, writeBytes, writeJson } from '../files.ts';
import { encodePng } from '../formats/png.ts';
import type { Ground, Stage } from '../stage.ts';
import { paintLight, paintLook, paintShores, type Raster, sizeOf } from './paint.ts';

const WORLD: GeoBox = [-180, -90, 180, 90];
const EUROPE: GeoBox = [-12, 34, 20, 56];

interface Picture extends Raster {
  readonly channels: 1 | 3;
  paint(strip: Raster, ground: Ground): Uint8Array;
}

/**
 * `light` has a wrapper that leaves out the ground: `paintLight` itself would be handed it and
 * take its heights from there. The near pictures measure 32 * 80 = 2560 by 22 * 80 = 1760 texels.
 */
const PICTURES = {
  look: { box: WORLD, perDegree: 1024 / 360, channels: 3, paint: paintLook },
  light: { box: WORLD, perDegree: 2048 / 360, channels: 1, paint: (strip) => paintLight(strip) },
  shores: { box: WORLD, perDegree: 2048 / 360, channels: 1, paint: paintShores },
  nearLight: { box: EUROPE, perDegree: 80, channels: 1, paint: paintLight },
  nearShores: { box: EUROPE, perDegree: 80, channels: 1, paint: paintShores },
} satisfies Record<string, Picture>;

type Name = keyof typeof PICTURES;

interface Strip {
  readonly name: Name;
  readonly index: number;
}

const NAMES = Object.keys(PICTURES) as Name[];
const STRIPS = 4;
const ROOT = 'terrain/globe';
const INDEX = `${ROOT}/index.json`;

/**
 * Strips count from the north. Their edges are rounded to whole rows, so that together they have
 * just the picture's rows: the 512 of `look` make four times 128.
 */
function cut(picture: Raster, index: number): Raster {
  const { perDegree, box } = picture;
  const { rows } = sizeOf(picture);
  const north = (i: number) => box[3] - Math.round((i * rows) / STRIPS) / perDegree;
  return { perDegree, box: [box[0], north(index + 1), box[2], north(index)] };
}

export const globePictures: Stage<Strip, Uint8Array> = {
  name: 'pictures of the Earth',
  // `finish` writes the index last, so where it exists the pictures were written before it. A run
  // that broke off earlier starts again.
  plan: (world) =>
    exists(world, INDEX)
      ? []
      : NAMES.flatMap((name) => Array.from({ length: STRIPS }, (_, index) => ({ name, index }))),
  run({ name, index }, _world, ground) {
    const picture: Picture = PICTURES[name];
    return picture.paint(cut(picture, index), ground);
  },
  finish(strips, world) {
    // Without strips there is nothing to join, and the files stay as they are.
    if (!strips.length) return;
    const pictures = NAMES.map((name, i) => {
      const { cols, rows } = sizeOf(PICTURES[name]);
      // Relies on the strips coming in the order of `plan`: `light`, second of the names, takes 4
      // to 7, from north to south.
      const pixels = Buffer.concat(strips.slice(i * STRIPS, (i + 1) * STRIPS));
      const png = encodePng(pixels, cols, rows, PICTURES[name].channels);
      const file = `${name}.png`;
      return [
        name,
        { file, bytes: writeBytes(world, `${ROOT}/${file}`, png), v: sha256(png).slice(0, 8) },
      ];
    });
    writeJson(world, INDEX, {
      attribution: 'Earth: Natural Earth, NOAA',
      near: EUROPE,
      pictures: Object.fromEntries(pictures),
    });
  },
};
