// Draws the sample world's ground to PNG, from above or as a camera sees it, for whoever changes it:
//   node .cache/node/draw-ground.js <folder of the baked ground> <picture.png> [lon lat distM az tilt]
import { writeFileSync } from 'node:fs';
import { encodePng } from './formats/png.ts';
import { METRES_PER_DEGREE } from './ground/grid.ts';
import { RANGES } from './ground/lines.ts';
import { bakeGround, isBaked, openGround } from './ground/open-ground.ts';
import type { Ground } from './stage.ts';

const WIDTH = 1280;
const HEIGHT = 800;
const FOV_DEG = 46;
const SUN = [-0.45, 0.5, 0.74] as const; // east, north, up
const HAZE = [178, 204, 232] as const;
const rad = (deg: number) => (deg * Math.PI) / 180;

type Colour = [number, number, number];

function colourOf(ground: Ground, lon: number, lat: number, stepM: number): Colour {
  const here = ground.heightM(lon, lat);
  const kx = METRES_PER_DEGREE * Math.cos(rad(lat));
  const east = (ground.heightM(lon + stepM / kx, lat) - here) / stepM;
  const north = (ground.heightM(lon, lat + stepM / METRES_PER_DEGREE) - here) / stepM;
  const light = (-east * SUN[0] - north * SUN[1] + SUN[2]) / Math.hypot(east, north, 1);
  const slope = Math.hypot(east, north);
  const base: Colour = ground.isWater(lon, lat)
    ? [40, 80, 120]
    : slope > 1
      ? [120, 112, 105]
      : here > 2000
        ? [240, 244, 250]
        : here > 1000
          ? [62, 84, 62]
          : [150, 160, 120];
  const shade = 0.35 + 0.75 * Math.max(0, light);
  return base.map((channel) => Math.min(255, channel * shade)) as Colour;
}

function fromAbove(ground: Ground): Uint8Array {
  const [w, s, e, n] = RANGES[0].bounds;
  const pixels = new Uint8Array(WIDTH * HEIGHT * 3);
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const lon = w + ((e - w) * x) / WIDTH;
      pixels.set(colourOf(ground, lon, n - ((n - s) * y) / HEIGHT, 60), 3 * (y * WIDTH + x));
    }
  }
  return pixels;
}

/** Column by column, from near to far: what rises above the ground drawn so far is seen. */
function asSeen(ground: Ground, [lon, lat, distM, az, tilt]: number[]): Uint8Array {
  const kx = METRES_PER_DEGREE * Math.cos(rad(lat));
  const back = distM * Math.sin(rad(tilt));
  const eye = {
    lon: lon - (back * Math.sin(rad(az))) / kx,
    lat: lat - (back * Math.cos(rad(az))) / METRES_PER_DEGREE,
    upM: ground.heightM(lon, lat) + distM * Math.cos(rad(tilt)),
  };
  const focal = HEIGHT / 2 / Math.tan(rad(FOV_DEG / 2));
  const pitch = rad(90 - tilt);
  const pixels = new Uint8Array(WIDTH * HEIGHT * 3);
  for (let i = 0; i < pixels.length; i += 3) pixels.set(HAZE, i);
  for (let x = 0; x < WIDTH; x++) {
    const turn = Math.atan((x - WIDTH / 2) / focal);
    const bearing = rad(az) + turn;
    let free = HEIGHT;
    for (let away = 400; away < 90_000 && free > 0; away *= 1.0022) {
      const atLon = eye.lon + (away * Math.sin(bearing)) / kx;
      const atLat = eye.lat + (away * Math.cos(bearing)) / METRES_PER_DEGREE;
      const down = Math.atan2(eye.upM - ground.heightM(atLon, atLat), away * Math.cos(turn));
      const y = Math.max(0, Math.round(HEIGHT / 2 + focal * Math.tan(down - pitch)));
      if (y >= free) continue;
      const colour = colourOf(ground, atLon, atLat, Math.max(15, away / 500));
      const haze = 1 - Math.exp(-((away / 45_000) ** 2));
      const seen = colour.map((channel, c) => channel + haze * (HAZE[c] - channel));
      for (let row = y; row < free; row++) pixels.set(seen, 3 * (row * WIDTH + x));
      free = y;
    }
  }
  return pixels;
}

const [folder, picture, ...camera] = process.argv.slice(2);
for (const range of RANGES) if (!isBaked(folder, range)) bakeGround(folder, range);
const ground = openGround(folder);
const pixels = camera.length ? asSeen(ground, camera.map(Number)) : fromAbove(ground);
writeFileSync(picture, encodePng(pixels, WIDTH, HEIGHT, 3));
