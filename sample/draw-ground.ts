// Draws the sample world's ground to PNG for whoever changes it, as a map or as a camera sees it:
//   node .cache/node/draw-ground.js <folder of the baked ground> <picture.png>
//     [lon lat widthKm]         the map's middle and width; without them the whole range
//     [lon lat distM az tilt]   where the camera looks, from how far, and how (degrees)
import { writeFileSync } from 'node:fs';
import { metresPerLon } from '../client/geo/frame.ts';
import { between } from './between.ts';
import { encodePng } from './formats/png.ts';
import { unbakedStrips } from './ground/areas.ts';
import { writeStrip } from './ground/bake.ts';
import { bilinear, METRES_PER_DEGREE, makeGrid } from './ground/grid.ts';
import { RANGES } from './ground/lines.ts';
import { openGround, readRelief } from './ground/open-ground.ts';
import { seeGround } from './pictures/see-ground.ts';
import type { Ground } from './stage.ts';

const WIDTH = 1440;
const HEIGHT = 900;
const FOV_DEG = 46;

type Triple = readonly [number, number, number];

/** Towards the sun: east, north, up. Maps are lit from the north-west, or valleys look like ridges. */
const MORNING: Triple = [0.62, -0.6, 0.5];
const MAP_LIGHT: Triple = [-0.5, 0.5, 0.7];

const HAZE: Triple = [184, 207, 232];
const SKY: Triple = [120, 165, 215];
const SNOW: Triple = [246, 249, 253];
const ROCK: Triple = [104, 98, 94];
const FOREST: Triple = [50, 66, 54];
const MEADOW: Triple = [206, 212, 214];
const WATER: Triple = [60, 92, 120];

const rad = (deg: number) => (deg * Math.PI) / 180;
const mix = (a: Triple, b: Triple, share: number): Triple => [
  a[0] + share * (b[0] - a[0]),
  a[1] + share * (b[1] - a[1]),
  a[2] + share * (b[2] - a[2]),
];

/**
 * `stepM` is the distance in metres over which the slope is measured. Channels may pass 255, as
 * snow in full sun does, so colours go through `asByte` before they are stored.
 */
type Paint = (lon: number, lat: number, stepM: number) => Triple;

function createPaint(ground: Ground, sun: Triple): Paint {
  const shadows = RANGES.map((range) => castShadows(ground, range.bounds, sun));
  const length = Math.hypot(...sun);

  return (lon, lat, stepM) => {
    const here = ground.heightM(lon, lat);
    const kx = metresPerLon(lat);
    const east = (ground.heightM(lon + stepM / kx, lat) - here) / stepM;
    const north = (ground.heightM(lon, lat + stepM / METRES_PER_DEGREE) - here) / stepM;
    const rise = Math.hypot(east, north);
    // The cosine between the sun and the ground's normal (-east, -north, 1). Level ground under
    // `MAP_LIGHT` gets 0.7 / 0.995, about 0.70; below 0 the slope faces away.
    const facing = (sun[2] - east * sun[0] - north * sun[1]) / length / Math.hypot(rise, 1);
    let inSun = 1;
    for (const shadow of shadows) {
      const x = (lon - shadow.w) / shadow.stepLon;
      const y = (shadow.n - lat) / shadow.stepLat;
      // A place outside this range's grid takes no shade from it. Where grids overlap, the last
      // one decides.
      if (x < 0 || y < 0 || x > shadow.cols - 1 || y > shadow.rows - 1) continue;
      inSun = 1 - between(bilinear(shadow, x, y) - here, 0, 25);
    }
    let colour = rise < 0.17 ? MEADOW : FOREST;
    colour = mix(colour, SNOW, between(here, 1900, 2150));
    colour = ground.isWater(lon, lat) ? WATER : mix(colour, ROCK, between(rise, 0.85, 1.25));
    // What is left in full shade is 0.27 of the red but 0.46 of the blue, so shadows turn bluish.
    const direct = 0.95 * Math.max(0, facing) * inSun;
    return [
      colour[0] * (0.27 + direct),
      colour[1] * (0.33 + 0.97 * direct),
      colour[2] * (0.46 + 0.9 * direct),
    ];
  };
}

/** The height up to which each place lies in the shade, carried away from the sun row by row. */
function castShadows(
  ground: Ground,
  bounds: readonly [number, number, number, number],
  sun: Triple,
) {
  const stepM = 60;
  const grid = makeGrid(bounds, stepM);
  const { values, cols, rows, w, n, stepLon, stepLat } = grid;
  // Row 0 is the northern edge. The sweep starts on the side of the sun, since each row reads the
  // one before it, which must be filled by then.
  const [first, step] = sun[1] > 0 ? [0, 1] : [rows - 1, -1];
  // With each row away from the sun, shade comes from `aside` columns over and sinks by `fall`
  // metres: `MAP_LIGHT` gives -1 column and 60 * 0.7 / 0.5 = 84 m. The sun needs a northern or
  // southern part, or this divides by zero.
  const aside = sun[0] / Math.abs(sun[1]);
  const fall = (stepM * sun[2]) / Math.abs(sun[1]);
  for (let row = first; row >= 0 && row < rows; row += step) {
    for (let col = 0; col < cols; col++) {
      // A metre below the ground, so that a lit place does not count as shaded by itself.
      const own = ground.heightM(w + col * stepLon, n - row * stepLat) - 1;
      const isFirst = row === first;
      const above = isFirst ? own : bilinear(grid, col + aside, row - step) - fall;
      values[row * cols + col] = Math.max(own, above);
    }
  }
  return grid;
}

/** Places a picture's pixels: a colour each, in rows from the top. */
function drawMap(paint: Paint, lon: number, lat: number, widthM: number): Uint8Array {
  const pixels = new Uint8Array(WIDTH * HEIGHT * 3);
  const pixelM = widthM / WIDTH;
  const stepLat = pixelM / METRES_PER_DEGREE;
  // Meridians draw together, so a pixel spans more degrees of longitude than of latitude. The
  // middle's latitude sets this for the whole picture.
  const stepLon = stepLat / Math.cos(rad(lat));
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const at = [lon + (x - WIDTH / 2) * stepLon, lat - (y - HEIGHT / 2) * stepLat] as const;
      pixels.set(paint(...at, Math.max(10, pixelM)).map(asByte), 3 * (y * WIDTH + x));
    }
  }
  return pixels;
}

/**
 * Storing in a byte array drops the fraction but wraps above 255: 300 would become 44.
 */
const asByte = (channel: number) => Math.min(255, channel);

function drawView(ground: Ground, paint: Paint, [lon, lat, distM, az, tilt]: number[]): Uint8Array {
  const kx = metresPerLon(lat);
  // `tilt` counts from straight down: at 60 degrees and 10 km the eye stands 8660 m back, against
  // the direction of `az`, 5000 m above the point it looks at, and looks 30 degrees below the
  // horizon.
  const back = distM * Math.sin(rad(tilt));
  const eye = {
    lon: lon - (back * Math.sin(rad(az))) / kx,
    lat: lat - (back * Math.cos(rad(az))) / METRES_PER_DEGREE,
    upM: ground.heightM(lon, lat) + distM * Math.cos(rad(tilt)),
    azDeg: az,
    downDeg: 90 - tilt,
  };
  const lens = { width: WIDTH, height: HEIGHT, fovDeg: FOV_DEG, nearestM: 300, growth: 1.0012 };
  const pixels = new Uint8Array(WIDTH * HEIGHT * 3);
  // The colour of the last stretch drawn in this column, into which the next one blends. The sky's
  // callback sets it back, so that no column runs into another.
  let before = HAZE;
  seeGround(
    ground,
    eye,
    lens,
    ({ x, top, foot, lon: atLon, lat: atLat, awayM }) => {
      const haze = 1 - Math.exp(-((awayM / 55_000) ** 1.6));
      const colour = mix(paint(atLon, atLat, Math.max(12, awayM / 900)), HAZE, haze);
      for (let row = top; row < foot; row++) {
        // Stretches of up to 12 rows run from their own colour at the top toward the one before:
        // four rows take shares of 0, 0.25, 0.5 and 0.75.
        const share = foot - top > 12 ? 0 : (row - top) / (foot - top);
        pixels.set(mix(colour, before, share).map(asByte), 3 * (row * WIDTH + x));
      }
      before = colour;
    },
    (x, rows) => {
      before = HAZE;
      for (let row = 0; row < rows; row++) {
        pixels.set(mix(SKY, HAZE, row / rows), 3 * (row * WIDTH + x));
      }
    },
  );
  return pixels;
}

const [folder, picture, ...numbers] = process.argv.slice(2);
if (!folder || !picture) {
  console.error(
    'Name the folder of the baked ground and the picture to write: draw-ground.js .sample/ground above.png',
  );
  process.exit(1);
}
// Has to come before `readRelief`, which reads the same folder.
for (const strip of unbakedStrips(folder)) writeStrip(folder, strip);
const ground = openGround(readRelief(folder));
const [lon, lat, ...view] = numbers.map(Number);
const [w, s, e, n] = RANGES[0].bounds;
/**
 * Five numbers give a view and three a map; any other count falls back on a map around the middle
 * of the first range, at 180 km / 1440 = 125 m a pixel.
 */
const pixels =
  view.length === 3
    ? drawView(ground, createPaint(ground, MORNING), [lon, lat, ...view])
    : view.length === 1
      ? drawMap(createPaint(ground, MAP_LIGHT), lon, lat, 1000 * view[0])
      : drawMap(createPaint(ground, MAP_LIGHT), (w + e) / 2, (s + n) / 2, 180_000);
writeFileSync(picture, encodePng(pixels, WIDTH, HEIGHT, 3));
