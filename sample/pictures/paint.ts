// Aerial pictures of the sample world, painted from its heights and land cover. Tiles of the usual
// web pyramid, 256 pixels a side.
import { groundResM, SEG, sampleLonLat, tileBounds } from '../../client/geo/mercator.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { noise } from '../ground/noise.ts';
import { type Cover, coverAt } from '../land-cover.ts';
import type { Ground } from '../stage.ts';

export const PICTURE_PX = 256;

/** Straight light from the south-east at mid-morning, when most pictures are taken. */
const SUN = [0.45, -0.45, 0.77] as const;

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
  30: [236, 240, 246],
  50: [186, 184, 186],
  60: [208, 212, 220],
  70: [244, 248, 253],
  80: [150, 166, 182],
};
/** Pastures turn from green to straw with height. */
const ALPINE_GRASS: Colour = [132, 126, 92];

function summerColour({ code, heightM }: Cover): Colour {
  const colour = SUMMER[code] ?? SUMMER[30];
  if (code !== 30) return colour;
  const high = Math.min(1, Math.max(0, (heightM - 1500) / 800));
  return colour.map(
    (channel, c) => channel + high * (ALPINE_GRASS[c] - channel),
  ) as unknown as Colour;
}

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
  const { n, s } = tileBounds(z, x, y);
  const stepM = Math.max(8, groundResM(z, (n + s) / 2));
  const kx = METRES_PER_DEGREE * Math.cos((((n + s) / 2) * Math.PI) / 180);
  for (let row = 0, at = 0; row < PICTURE_PX; row++) {
    for (let col = 0; col < PICTURE_PX; col++, at += 4) {
      const scale = SEG / PICTURE_PX;
      const [lon, lat] = sampleLonLat(z, x, y, (col + 0.5) * scale, (row + 0.5) * scale);
      const cover = coverAt(ground, lon, lat, stepM);
      const colour = look === 'winter' ? (WINTER[cover.code] ?? WINTER[30]) : summerColour(cover);
      const light =
        (SUN[2] - cover.east * SUN[0] - cover.north * SUN[1]) /
        Math.hypot(cover.east, cover.north, 1);
      const grain =
        stepM < 60 ? 0.07 * noise((lon * kx) / 24, (lat * METRES_PER_DEGREE) / 24, 51) : 0;
      const shade = 0.55 + 0.6 * Math.max(0, light) + grain;
      for (let c = 0; c < 3; c++) pixels[at + c] = Math.min(255, colour[c] * tone[c] * shade);
      pixels[at + 3] = 255;
    }
  }
  return pixels;
}
