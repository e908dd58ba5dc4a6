// Pictures of webcams: the sample's ground as a camera on it sees it, lit as the sun stands at the time, with the
// time written on them.

import { sunPosition } from '../../client/core/days/sun-position.ts';
import { viennaDay, viennaMinutes } from '../../client/core/days/vienna-clock.ts';
import { metresPerLon } from '../../client/geo/frame.ts';
import { between } from '../between.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { fractal } from '../ground/noise.ts';
import { dayNumber, newSnowCm } from '../snow/weather.ts';
import type { Ground } from '../stage.ts';
import { seeGround } from './see-ground.ts';

export interface WebcamPicture {
  readonly lon: number;
  readonly lat: number;
  readonly azDeg: number;
  readonly width: number;
  readonly height: number;
  /** Milliseconds since 1970. */
  readonly atMs: number;
  /** A person's, without the time on it. */
  readonly isPhoto?: true;
}

/** Cameras stand on masts and roofs, and look a little down. */
export const MAST_M = 12;
/**
 * The picture's middle looks this far below the horizon, so more ground than sky fits in. With the
 * field of view of 38 degrees the horizon falls at about a third of the height: row 131 of 400.
 */
const DOWN_DEG = 6.8;
const FOV_DEG = 38;
/** How much steeper and flatter the wind makes the snow. */
const DRIFTS = 0.12;
const RAD = Math.PI / 180;

/** What does not change with the light. */
interface Scene {
  readonly upM: number;
  /** By pixel: 0 to 255, three each; the ground's rise to the east and north; metres, infinite for the sky. */
  readonly colours: Uint8Array;
  /**
   * Metres a metre, with the wind's drift already added to the eastward one.
   */
  readonly rises: Float32Array;
  readonly awayM: Float32Array;
}

/**
 * Serves for colours from 0 to 255, for factors of light and for a direction alike.
 */
type Triple = readonly [number, number, number];

const SNOW: Triple = [240, 244, 250];
const ROCK: Triple = [112, 106, 102];
const FOREST: Triple = [62, 74, 66];
const WATER: Triple = [96, 118, 138];

const mix = (a: Triple, b: Triple, share: number): Triple => [
  a[0] + share * (b[0] - a[0]),
  a[1] + share * (b[1] - a[1]),
  a[2] + share * (b[2] - a[2]),
];

/**
 * Water comes first, whatever its slope. Forest needs some steepness and ends between about 1850
 * and 2050 metres, where the noise in `patches` frays the line. Rock is mixed in last, so that it
 * also covers trees on steep ground.
 */
function colourOf(ground: Ground, lon: number, lat: number, heightM: number, rise: number): Triple {
  if (ground.isWater(lon, lat)) return WATER;
  const patches = fractal(lon * 180, lat * 260, 3, 83);
  const trees = between(rise, 0.16, 0.24) * (1 - between(heightM + 260 * patches, 1850, 2050));
  const colour = mix(SNOW, FOREST, 0.85 * trees);
  return mix(colour, ROCK, 0.9 * between(rise + 0.3 * patches, 0.85, 1.3));
}

/**
 * The slow part: it asks the ground for heights along every column. Nothing here may depend on
 * `atMs`, as the result is used again for other times.
 */
function lookFrom(ground: Ground, picture: WebcamPicture): Scene {
  const { lon, lat, azDeg, width, height } = picture;
  const upM = ground.heightM(lon, lat) + MAST_M;
  const colours = new Uint8Array(3 * width * height);
  const rises = new Float32Array(2 * width * height);
  // Pixels that no stretch reaches stay infinite, which is how `paintWebcam` knows the sky. That
  // is why the callback for the sky has nothing to do.
  const awayM = new Float32Array(width * height).fill(Number.POSITIVE_INFINITY);
  const perLon = metresPerLon(lat);
  seeGround(
    ground,
    { lon, lat, upM, azDeg, downDeg: DOWN_DEG },
    { width, height, fovDeg: FOV_DEG, nearestM: 25, growth: 1 + 1.4 / width },
    (seen) => {
      // Slopes are measured over longer steps far away, where a pixel spans more ground: 15 metres
      // up to 4500 metres off, 30 at 9000.
      const stepM = Math.max(15, seen.awayM / 300);
      const here = ground.heightM(seen.lon, seen.lat);
      const east = (ground.heightM(seen.lon + stepM / perLon, seen.lat) - here) / stepM;
      const north = (ground.heightM(seen.lon, seen.lat + stepM / METRES_PER_DEGREE) - here) / stepM;
      const colour = colourOf(ground, seen.lon, seen.lat, here, Math.hypot(east, north));
      // Ripples about four times as long from west to east as from north to south. They are added
      // to the slope after the colour is chosen, so they change the light on the snow but not
      // where trees and rock are.
      const drift =
        DRIFTS * fractal((seen.lon * perLon) / 60, (seen.lat * METRES_PER_DEGREE) / 14, 3, 84);
      for (let row = seen.top; row < seen.foot; row++) {
        const at = row * width + seen.x;
        colours.set(colour, 3 * at);
        rises[2 * at] = east + drift;
        rises[2 * at + 1] = north;
        awayM[at] = seen.awayM;
      }
    },
    () => {},
  );
  return { upM, colours, rises, awayM };
}

/** The strip of a day is looked through at one size. */
const scenes = new Map<string, Scene>();
const MOST_SCENES = 4;

/**
 * The time is not in the key, so that all pictures of a camera's day share one scene. Taking the
 * entry out and putting it back moves it to the end of the map, whose order is thus that of last
 * use.
 */
function sceneOf(ground: Ground, picture: WebcamPicture): Scene {
  const key = [picture.lon, picture.lat, picture.azDeg, picture.width].join();
  const scene = scenes.get(key) ?? lookFrom(ground, picture);
  scenes.delete(key);
  scenes.set(key, scene);
  // The first key is the one unused for longest. A fifth scene drives out just that one, then the
  // size is back at four and the loop deletes no more.
  for (const oldest of scenes.keys()) if (scenes.size > MOST_SCENES) scenes.delete(oldest);
  return scene;
}

interface Light {
  /** Towards the sun: east, north, up. */
  readonly sun: Triple;
  /**
   * `direct` and `sky` are factors that a surface's colour is multiplied by; `haze` and `zenith`
   * are colours themselves, up to 255.
   */
  readonly direct: Triple;
  readonly sky: Triple;
  readonly haze: Triple;
  readonly zenith: Triple;
  /**
   * At this distance haze hides 63 percent of the ground, 1 - 1/e.
   */
  readonly sightM: number;
}

/** At night cameras look long, and snow is bright under the moon. */
function lightAt({ lon, lat, atMs }: WebcamPicture, upM: number): Light {
  const { az, el } = sunPosition(atMs, lat, lon);
  // Asked by the day in Vienna and the camera's height, so the weather doesn't change between
  // pictures of one day.
  const isSnowing = newSnowCm(dayNumber(viennaDay(atMs)), upM) > 2;
  const day = between(el, -9, 6);
  const low = 1 - between(el, 0, 16);
  const strength = (isSnowing ? 0.2 : 1) * between(el, -0.5, 7);
  // A fifth of the brightness is left in the deepest night.
  const bright = 0.2 + 0.8 * day;
  const scale = ([r, g, b]: Triple, by: number): Triple => [r * by, g * by, b * by];
  // The warm tone is strongest with the sun on the horizon. It is gone 8 degrees below it and 16
  // above.
  const dusk: Triple = mix([176, 204, 232], [236, 190, 160], low * between(el, -8, 0));
  return {
    sun: [
      Math.sin(az * RAD) * Math.cos(el * RAD),
      Math.cos(az * RAD) * Math.cos(el * RAD),
      Math.sin(el * RAD),
    ],
    direct: scale(mix([1, 0.97, 0.91], [1, 0.72, 0.47], low), strength),
    sky: scale(isSnowing ? [0.78, 0.8, 0.84] : [0.42, 0.5, 0.64], bright),
    haze: scale(isSnowing ? [198, 204, 212] : dusk, bright),
    zenith: scale(isSnowing ? [182, 190, 200] : [74, 124, 190], bright),
    sightM: isSnowing ? 9000 : 60_000,
  };
}

/** Three bytes a pixel. */
export function paintWebcam(ground: Ground, picture: WebcamPicture): Uint8Array {
  const { width, height, atMs } = picture;
  const { upM, colours, rises, awayM } = sceneOf(ground, picture);
  const { sun, direct, sky, haze, zenith, sightM } = lightAt(picture, upM);
  const pixels = new Uint8Array(colours.length);
  for (let at = 0; at < awayM.length; at++) {
    const away = awayM[at];
    if (away === Number.POSITIVE_INFINITY) {
      // 1 in the top row and 0 from 55 percent of the height down: row 220 of 400 has the plain
      // colour of the haze, which distant ground fades into as well.
      const up = between(1 - Math.floor(at / width) / (0.55 * height), 0, 1);
      pixels.set(mix(haze, zenith, up), 3 * at);
      continue;
    }
    const [east, north] = [rises[2 * at], rises[2 * at + 1]];
    // The cosine between the sun and the ground's upright, (-east, -north, 1) brought to length 1.
    // Ground that rises to the north faces south and gains from a southern sun; below 0 it lies in
    // its own shade and gets light from the sky alone.
    const facing = (sun[2] - east * sun[0] - north * sun[1]) / Math.hypot(east, north, 1);
    const hidden = 1 - Math.exp(-((away / sightM) ** 1.3));
    for (let c = 0; c < 3; c++) {
      const lit = colours[3 * at + c] * (0.92 * sky[c] + 0.68 * direct[c] * Math.max(0, facing));
      // Snow in full sun goes beyond the range: 250 * (0.92 * 0.64 + 0.68 * 0.91) is 302. Without
      // the limit a byte would wrap round to 46, a dark spot.
      pixels[3 * at + c] = Math.min(255, lit + hidden * (haze[c] - lit));
    }
  }
  // Comes after the ground and sky, because the strip darkens what is already painted.
  if (!picture.isPhoto) writeTime(pixels, width, height, atMs);
  return pixels;
}

/** Rows of three pixels, from the top. */
const DIGITS: Readonly<Record<string, string>> = {
  0: '111101101101111',
  1: '010110010010111',
  2: '111001111100111',
  3: '111001111001111',
  4: '101101111001001',
  5: '111100111001111',
  6: '111100111101111',
  7: '111001001010010',
  8: '111101111101111',
  9: '111101111001111',
  ':': '000010000010000',
  '.': '000000000000010',
  ' ': '000000000000000',
};

function writeTime(pixels: Uint8Array, width: number, height: number, atMs: number): void {
  const [year, month, day] = viennaDay(atMs).split('-');
  const two = (value: number) => String(value).padStart(2, '0');
  const minutes = viennaMinutes(atMs);
  const text = `${day}.${month}.${year}  ${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;
  // Pixels to a side of one dot: 4 in a picture 1080 wide, never less than 2.
  const size = Math.max(2, Math.round(width / 270));
  const left = 4 * size;
  const top = height - 9 * size;
  // Three columns of dots and a gap for each character, without the last gap: 67 for the 17
  // characters of a date and time.
  const cells = text.length * 4 - 1;
  // Starts one dot before the text and ends one after it, which leaves a dark margin all round.
  for (let y = -size; y < 6 * size; y++) {
    for (let x = -size; x < (cells + 1) * size; x++) {
      const [column, row] = [Math.floor(x / size), Math.floor(y / size)];
      // Column 6 belongs to character 1 (6 >> 2) and is its column 2 (6 % 4). In the left margin
      // the index is -1 and no digit is found, hence the `?.` below.
      const digit = DIGITS[text[column >> 2]];
      const isInk =
        row >= 0 && row < 5 && column % 4 < 3 && digit?.[3 * row + (column % 4)] === '1';
      const at = 3 * ((top + y) * width + left + x);
      for (let c = 0; c < 3; c++) pixels[at + c] = isInk ? 255 : pixels[at + c] * 0.45;
    }
  }
}
