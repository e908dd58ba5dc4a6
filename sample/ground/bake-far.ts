// Makes the ground beyond the detailed ranges, which is seen from far out only: its valleys and crests
// have their place and size, its side valleys are made up.
import type { Area } from './areas.ts';
import { type Channel, layBeds, traceChannels } from './channels.ts';
import { FAR_CRESTS, FAR_VALLEYS } from './far-lines.ts';
import { bilinear, blur, type Grid, METRES_PER_DEGREE, makeGrid } from './grid.ts';
import { fractal } from './noise.ts';
import { NONE, spreadParabolas } from './parabolas.ts';
import { findNearest, wind } from './skeleton.ts';

const SIDE_VALLEYS_M = 4600;
const BOWL_RADIUS_M = 3600;
/** Half the width of the valleys' floors. */
const FLOOR_M = 1300;
/** How far from its valley the ground has risen by two thirds. */
const SLOPE_M = 6000;
/** How high a ridge stands over the side valleys beside it. */
const RIDGE_M = 850;
/** Where summits are lower than the first height lies plain land, from the second on mountains. */
const HILLS_M = [450, 1250] as const;

const between = (value: number, low: number, high: number) =>
  Math.min(1, Math.max(0, (value - low) / (high - low)));

/** Ranges add up where they meet, so that the ground between two of them is high too. */
const MEETING = 4;

/** The height that summits reach around a place. It is smooth, so a coarse grid holds it. */
function findSummits({ bounds, stepM }: Area): Grid {
  const grid = makeGrid(bounds, 4 * stepM);
  const { values, cols } = grid;
  for (const { summitM, halfWidthM, line } of FAR_CRESTS) {
    const { distanceM } = findNearest(wind([line], 0.1, 0, 2 * stepM), grid);
    for (let at = 0; at < values.length; at++) {
      const away = distanceM[at] / halfWidthM;
      values[at] += (summitM * Math.exp(-0.35 * away * away)) ** MEETING;
    }
  }
  const perNoise = (grid.stepLat * METRES_PER_DEGREE) / 30_000;
  for (let at = 0; at < values.length; at++) {
    const change = fractal((at % cols) * perNoise, Math.floor(at / cols) * perNoise, 3, 40);
    values[at] = values[at] ** (1 / MEETING) * (1 + 0.2 * change);
  }
  return grid;
}

export function bakeFar(area: Area): Float32Array {
  const { bounds, stepM } = area;
  const grid = makeGrid(bounds, stepM);
  const { values, cols, rows } = grid;
  const valley = findNearest(wind(FAR_VALLEYS, 0.15, 0, stepM / 2), grid);
  const floorM = valley.heightM.slice();
  blur({ ...grid, values: floorM }, Math.round(4000 / stepM), 3);
  const summits = findSummits(area);
  const scaleX = (summits.cols - 1) / (cols - 1);
  const scaleY = (summits.rows - 1) / (rows - 1);
  const summitAt = (x: number, y: number) => bilinear(summits, x * scaleX, y * scaleY);
  const indexOf = ({ x, y }: Channel, i: number) => Math.round(y[i]) * cols + Math.round(x[i]);

  const channels = traceChannels(
    {
      slope: { ...grid, values: valley.distanceM },
      isSource: (at) => summitAt(at % cols, Math.floor(at / cols)) > HILLS_M[0],
      isValley: (at) => valley.distanceM[at] < FLOOR_M,
    },
    [],
    SIDE_VALLEYS_M / stepM,
  );
  layBeds(channels, (number, i) => {
    const channel = channels[number];
    const at = indexOf(channel, i);
    const riseM = Math.max(0, summitAt(channel.x[i], channel.y[i]) - floorM[at] - RIDGE_M);
    return valley.heightM[at] + riseM * (1 - Math.exp(-valley.distanceM[at] / SLOPE_M));
  });

  for (let at = 0; at < values.length; at++) {
    values[at] = valley.distanceM[at] < FLOOR_M ? valley.heightM[at] : NONE;
  }
  for (const channel of channels) {
    channel.bedM.forEach((bedM, i) => {
      const at = indexOf(channel, i);
      values[at] = Math.min(values[at], bedM);
    });
  }
  spreadParabolas(values, grid, (stepM * stepM) / (2 * BOWL_RADIUS_M));

  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      const summitM = summitAt(col, row);
      const rough = fractal((col * stepM) / 9000, (row * stepM) / 9000, 4, 43);
      const plainM = Math.max(2, floorM[at] + 60 * rough);
      const peakM = Math.min(values[at], summitM + 150 + 200 * rough) * (1 + 0.08 * rough);
      const share = between(summitM, ...HILLS_M);
      values[at] = plainM + share * (Math.max(valley.heightM[at], peakM) - plainM);
    }
  }
  return values;
}
