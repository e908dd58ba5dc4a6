// The outline of a range: where its channels run and how deep they lie, so that the crests between them
// come out at their heights.
import { layBeds, traceChannels } from './channels.ts';
import { bilinear, blur, EAST_M, type Grid, METRES_PER_DEGREE, makeGrid } from './grid.ts';
import { hollowOut, type Plan } from './hollow.ts';
import type { NamedPoint, Range } from './lines.ts';
import { fractal } from './noise.ts';
import {
  findNearest,
  findValley,
  floorHalfWidthM,
  type Nearest,
  wind,
  windValleys,
} from './skeleton.ts';

const STEP_M = 120;
const CHANNEL_SPACING_M = 1100;
/** How much deeper a channel lies each time that it has doubled its load. */
const DEEPER_M = 45;
/** Every channel rises from the valley at least so fast. */
const GENTLEST = 0.15;

/** Height of a bed between the valley (0) and the crest (1), by how far up the slope it lies. */
const PROFILE: readonly (readonly [share: number, height: number])[] = [
  [0, 0],
  [0.2, 0.15],
  [0.5, 0.47],
  [0.7, 0.64],
  [0.85, 0.71],
  [1, 0.84],
];

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

function profileAt(share: number): number {
  const next = PROFILE.findIndex(([from]) => from >= share);
  if (next <= 0) return PROFILE[0][1];
  const [[from, low], [to, high]] = [PROFILE[next - 1], PROFILE[next]];
  return low + ((share - from) / (to - from)) * (high - low);
}

/** How far a place is from its valley's floor. */
const fromFloorM = ({ distanceM, heightM }: Nearest, at: number) =>
  Math.max(0, distanceM[at] - floorHalfWidthM(heightM[at]));

export function planRange(range: Range): Plan {
  const outline = makeGrid(range.bounds, STEP_M);
  const { cols, w, n, stepLon, stepLat } = outline;
  const crests = wind(range.crests, 0.25, 0.05);
  const valleys = windValleys(range.valleys);
  const crest = findNearest(crests, outline);
  const valley = findValley(valleys, crests, outline);
  const over = (values: Float32Array): Grid => ({ ...outline, values });
  const noiseAt = (x: number, y: number, lengthM: number, seed: number) =>
    fractal(
      ((w + x * stepLon) * EAST_M) / lengthM,
      ((n - y * stepLat) * METRES_PER_DEGREE) / lengthM,
      3,
      seed,
    );

  const slope = over(valley.distanceM.slice());
  blur(slope, 1, 1);
  const toGrid = ({ lon, lat, heightM }: NamedPoint) => ({
    x: (lon - w) / stepLon,
    y: (n - lat) / stepLat,
    heightM,
  });
  const channels = traceChannels(
    {
      slope,
      isSource: (at) =>
        crest.distanceM[at] > 420 + 350 * noiseAt(at % cols, Math.floor(at / cols), 2500, 12),
      isValley: (at) => fromFloorM(valley, at) === 0,
    },
    range.ice.map((line) => wind([line], 0.1).map(toGrid)),
    CHANNEL_SPACING_M / STEP_M,
  );

  const floor = over(valley.heightM.slice());
  const top = over(crest.heightM.slice());
  blur(floor, 5, 3);
  blur(top, 5, 3);
  const firmness = makeGrid(range.bounds, STEP_M);
  for (let at = 0; at < firmness.values.length; at++) {
    firmness.values[at] = 0.95 + 0.4 * noiseAt(at % cols, Math.floor(at / cols), 1700, 5);
  }

  /** The lowest and the wanted height of each place of a channel, and how freely it may change. */
  const wishes = channels.map(({ x, y, load }) =>
    x.map((placeX, i) => {
      const at = Math.round(y[i]) * cols + Math.round(placeX);
      const awayM = fromFloorM(valley, at);
      const share = awayM / (awayM + crest.distanceM[at] + 1);
      const near = clamp(1.5 - valley.distanceM[at] / 1200, 0, 1);
      const floorM = floor.values[at] + near * (valley.heightM[at] - floor.values[at]);
      const rise = clamp(profileAt(share) + 0.1 * noiseAt(placeX, y[i], 4500, 8), 0.02, 1);
      return {
        leastM: valley.heightM[at] + GENTLEST * awayM,
        bedM: floorM + Math.max(60, top.values[at] - floorM) * rise - DEEPER_M * Math.log2(load[i]),
        freedom: Math.min(1, share / 0.4),
      };
    }),
  );
  const plan = { crests, valleys, channels, firmness };
  const lift = createLift(plan, range);
  for (let round = 0; round <= LIFT_ROUNDS; round++) {
    layBeds(channels, (channel, i) => {
      const { leastM, bedM, freedom } = wishes[channel][i];
      const { x, y } = channels[channel];
      return Math.max(leastM, bedM + freedom * lift.atM(x[i], y[i]));
    });
    if (round < LIFT_ROUNDS) lift.adjust();
  }
  return plan;
}

const LIFT_ROUNDS = 6;
const LIFT_STEP_M = 240;
/** What ridges gain when they are drawn finer. */
const FINER_M = 40;

/** Higher beds where the crests came out too low, lower ones where too high. */
function createLift(plan: Plan, range: Range) {
  const lift = makeGrid(range.bounds, LIFT_STEP_M);
  const crest = findNearest(plan.crests, lift);
  const isCrest = crest.distanceM.map((awayM) => (awayM < 0.8 * LIFT_STEP_M ? 1 : 0.0002));
  const weight = { ...lift, values: isCrest.slice() };
  blur(weight, 4, 3);
  const scaleX = (lift.cols - 1) / (plan.firmness.cols - 1);
  const scaleY = (lift.rows - 1) / (plan.firmness.rows - 1);
  return {
    atM: (x: number, y: number) => bilinear(lift, x * scaleX, y * scaleY),
    adjust(): void {
      const relief = hollowOut(plan, makeGrid(range.bounds, LIFT_STEP_M));
      const tops = highestAround(relief);
      const off = { ...lift, values: isCrest.slice() };
      for (let at = 0; at < tops.length; at++) {
        off.values[at] *= crest.heightM[at] - FINER_M - tops[at];
      }
      blur(off, 4, 3);
      for (let at = 0; at < tops.length; at++) {
        lift.values[at] += clamp(off.values[at] / weight.values[at], -600, 600);
      }
    },
  };
}

/** The highest of the next samples too, since ridges run beside their lines. */
function highestAround({ values, cols, rows }: Grid): Float32Array {
  const highest = values.slice();
  for (let at = cols + 1; at < cols * (rows - 1) - 1; at++) {
    for (const step of [1, cols, cols + 1, cols - 1]) {
      highest[at] = Math.max(highest[at], values[at - step], values[at + step]);
    }
  }
  return highest;
}
