// Writes sample/ground/world-relief.png, the height of all land and the depth of the sea about every 20 km, and
// ranges-relief.png, the land around the mountain ranges about every 9 km, from a public-domain survey. It hardly
// changes, so its package is no part of this project. On Debian:
//   apt-get download ferret-datasets && dpkg -x ferret-datasets_*.deb /tmp/relief
//   node scripts/world-relief.mjs /tmp/relief/usr/share/ferret-vis/data/etopo5.cdf
import { readFileSync, writeFileSync } from 'node:fs';
import { crc32, deflateSync } from 'node:zlib';

const FOLDER = 'sample/ground';
const [COLS, ROWS] = [2048, 1024];

// The survey: metres as 32-bit numbers, from 0° eastward and from the south pole northward, on lines that
// meet both poles.
const [LINES, RINGS, FIRST] = [4320, 2161, 0xcd48];

// A byte a place: the root of the height above the sea's level, and below it the root of the depth in coarser
// steps. `sample/ground/world-relief.ts` reads them.
const SEA_LEVEL = 24;
const LAND_STEPS = 100;
const HIGHEST_M = 6500;
const DEEPEST_M = 7000;

const file = readFileSync(process.argv[2]);
/** @param {number} line @param {number} ring */
const surveyM = (line, ring) => file.readFloatBE(FIRST + 4 * (ring * LINES + (line % LINES)));

/**
 * The lines that a stretch covers, each with its part of it.
 * @param {number} from @param {number} to
 */
function covered(from, to) {
  /** @type {[line: number, part: number][]} */
  const parts = [];
  for (let line = Math.round(from); line - 0.5 < to; line++) {
    const part = Math.min(to, line + 0.5) - Math.max(from, line - 0.5);
    if (part > 0) parts.push([line, part]);
  }
  return parts;
}

const heights = new Float32Array(COLS * ROWS);
const [wide, high] = [LINES / COLS, (RINGS - 1) / ROWS];
for (let row = 0, at = 0; row < ROWS; row++) {
  const rings = covered((ROWS - 1 - row) * high, (ROWS - row) * high);
  for (let col = 0; col < COLS; col++, at++) {
    const lines = covered(LINES / 2 + col * wide, LINES / 2 + (col + 1) * wide);
    for (const [ring, b] of rings) {
      for (const [line, a] of lines) heights[at] += (a * b * surveyM(line, ring)) / (wide * high);
    }
  }
}

/** The mean over five places across and down. @param {Float32Array} values */
function soften(values) {
  const clamp = (/** @type {number} */ row) => Math.min(ROWS - 1, Math.max(0, row));
  const across = values.map((_, at) => {
    const [row, col] = [Math.floor(at / COLS), at % COLS];
    let sum = 0;
    for (let i = -2; i <= 2; i++) sum += values[row * COLS + ((col + i + COLS) % COLS)];
    return sum / 5;
  });
  return values.map((_, at) => {
    const [row, col] = [Math.floor(at / COLS), at % COLS];
    let sum = 0;
    for (let i = -2; i <= 2; i++) sum += across[clamp(row + i) * COLS + col];
    return sum / 5;
  });
}

const soft = soften(soften(soften(heights)));
/** Around the south pole the survey shows its own flight lines. */
const SOFT_FROM = Math.round(COLS * 0.42);

/** @param {number} heightM @param {number} at */
function codeOf(heightM, at) {
  const landM = at / COLS > SOFT_FROM ? soft[at] : heightM;
  if (landM > 0) {
    return SEA_LEVEL + 1 + Math.round(LAND_STEPS * Math.min(1, Math.sqrt(landM / HIGHEST_M)));
  }
  const depthM = Math.max(0, -soft[at]);
  return SEA_LEVEL - Math.round(SEA_LEVEL * Math.min(1, Math.sqrt(depthM / DEEPEST_M)));
}

/** @param {string} type @param {Uint8Array} data */
function chunk(type, data) {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  const whole = Buffer.alloc(body.length + 8);
  whole.writeUInt32BE(data.length, 0);
  body.copy(whole, 4);
  whole.writeUInt32BE(crc32(body), body.length + 4);
  return whole;
}

/** @param {string} name @param {Uint8Array} codes @param {number} cols */
function writePicture(name, codes, cols) {
  const height = codes.length / cols;
  const header = Buffer.alloc(13);
  header.writeUInt32BE(cols, 0);
  header.writeUInt32BE(height, 4);
  header[8] = 8;
  const rows = Buffer.alloc(height * (cols + 1));
  for (let row = 0; row < height; row++) {
    rows[row * (cols + 1)] = 1; // each byte less the one before
    for (let col = 0; col < cols; col++) {
      const at = row * cols + col;
      rows[row * (cols + 1) + col + 1] = codes[at] - (col ? codes[at - 1] : 0);
    }
  }
  const png = Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows, { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
  writeFileSync(`${FOLDER}/${name}`, png);
  console.log(name, png.length);
}

writePicture('world-relief.png', Uint8Array.from(heights, codeOf), COLS);

// The survey as it is: `sample/ground/ranges-relief.ts` reads the same box.
const PER_DEGREE = 12;
const [WEST, SOUTH, EAST, NORTH] = [-7, 39, 19, 52];
const STEP_M = 16;
const cols = (EAST - WEST) * PER_DEGREE + 1;
const ranges = Uint8Array.from({ length: cols * ((NORTH - SOUTH) * PER_DEGREE + 1) }, (_, at) => {
  const line = WEST * PER_DEGREE + (at % cols) + LINES;
  const ring = (NORTH + 90) * PER_DEGREE - Math.floor(at / cols);
  return Math.min(255, Math.max(0, Math.round(surveyM(line, ring) / STEP_M)));
});
writePicture('ranges-relief.png', ranges, cols);
