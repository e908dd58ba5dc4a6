// Aerial pictures of the sample world, painted from its heights and land cover. Tiles of the usual
// web pyramid, 256 pixels a side.
import { metresPerLon } from '../../client/geo/frame.ts';
import { groundResM, SEG, sampleLonLat, tileBounds } from '../../client/geo/mercator.ts';
import { between } from '../between.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { fractal } from '../ground/noise.ts';
import { readShapes, type Shape } from '../ground-shape.ts';
import { coverOf, GRASS, ROCK, WATER } from '../land-cover.ts';
import type { Ground } from '../stage.ts';

export const PICTURE_PX = 256;

/** Straight light from the south-east at mid-morning, when most pictures are taken. */
const SUN = [0.45, -0.45, 0.77] as const;

/** What shadows get from the blue sky. */
const SKY = [-0.05, 0, 0.12] as const;

type Colour = readonly [r: number, g: number, b: number];

const SUMMER: Readonly<Record<number, Colour>> = {
  10: [52, 72, 48],
  30: [118, 126, 76],
  50: [158, 148, 138],
  60: [142, 136, 127],
  70: [222, 230, 237],
  80: [44, 78, 92],
};
const WINTER: Readonly<Record<number, Colour>> = {
  10: [96, 108, 106],
  30: [212, 217, 226],
  50: [186, 184, 186],
  60: [118, 118, 124],
  70: [219, 224, 232],
  80: [150, 166, 182],
};
/** Pastures turn from green to straw with height. */
const ALPINE_GRASS: Colour = [132, 126, 92];

const mix = (a: Colour, b: Colour, share: number): Colour => [
  a[0] + share * (b[0] - a[0]),
  a[1] + share * (b[1] - a[1]),
  a[2] + share * (b[2] - a[2]),
];

function summerColour(code: number, { heightM }: Shape): Colour {
  if (code !== GRASS) return SUMMER[code];
  return mix(SUMMER[GRASS], ALPINE_GRASS, between(heightM, 1500, 2300));
}

/** Only what is too steep for snow stays bare. */
function winterColour(code: number, { east, north }: Shape): Colour {
  if (code !== ROCK) return WINTER[code];
  return mix(WINTER[GRASS], WINTER[ROCK], between(Math.hypot(east, north), 0.75, 1.3));
}

/** How rough it looks from above: treetops most of all, then blocks of rock. */
const GRAIN: Readonly<Record<number, number>> = { 10: 0.42, 60: 0.2 };

/** Each service's pictures have a tone of their own, so that one sees whose they are. */
const TONES = {
  aerial: [1, 1, 1],
  satellite: [0.94, 1, 0.92],
  austria: [1.04, 1, 0.94],
  italybz: [1, 0.97, 1.05],
  winter: [1, 1, 1],
} as const;

export type Look = keyof typeof TONES;

/** Four bytes a pixel, opaque. */
export function paintTile(ground: Ground, z: number, x: number, y: number, look: Look): Uint8Array {
  const pixels = new Uint8Array(4 * PICTURE_PX * PICTURE_PX);
  const tone = TONES[look];
  const bounds = tileBounds(z, x, y);
  const pixelM = groundResM(z, (bounds.n + bounds.s) / 2);
  const shapeAt = readShapes(ground, bounds, pixelM);
  // One more pixel in the east and the south, for the slopes.
  const places = Array.from({ length: PICTURE_PX + 1 }, (_, i) => {
    const at = ((i + 0.5) * SEG) / PICTURE_PX;
    return sampleLonLat(z, x, y, at, at);
  });
  let below = places.map(([lon]) => ground.heightM(lon, places[0][1]));
  for (let row = 0, at = 0; row < PICTURE_PX; row++) {
    const heights = below;
    below = places.map(([lon]) => ground.heightM(lon, places[row + 1][1]));
    const [, lat] = places[row];
    const kx = metresPerLon(lat);
    for (let col = 0; col < PICTURE_PX; col++, at += 4) {
      const [lon] = places[col];
      const shape = shapeAt(lon, lat);
      const code = ground.isWater(lon, lat) ? WATER : coverOf(shape, lon, lat);
      const colour = look === 'winter' ? winterColour(code, shape) : summerColour(code, shape);
      const east = (heights[col + 1] - heights[col]) / pixelM;
      const north = (heights[col] - below[col]) / pixelM;
      const light = (SUN[2] - east * SUN[0] - north * SUN[1]) / Math.hypot(east, north, 1);
      const grain =
        pixelM < 30
          ? (GRAIN[code] ?? 0.06) * fractal((lon * kx) / 34, (lat * METRES_PER_DEGREE) / 34, 2, 51)
          : 0;
      const shade = 0.55 + 0.6 * Math.max(0, light) + grain;
      for (let c = 0; c < 3; c++) {
        pixels[at + c] = Math.min(255, colour[c] * tone[c] * (shade + SKY[c] * (1 - light)));
      }
      pixels[at + 3] = 255;
    }
  }
  return pixels;
}
