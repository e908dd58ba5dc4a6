// Marks down a line's length.

const STEPS_M = [50, 100, 200, 500, 1000, 2000, 5000, 10_000, 20_000];
/** Pixels that a mark's label needs. */
const APART = 48;

export interface DistanceTick {
  readonly m: number;
  readonly label: string;
}

export function distanceTicks(lengthM: number, heightPx: number): DistanceTick[] {
  const step = STEPS_M.find((each) => lengthM / each <= heightPx / APART) ?? STEPS_M.at(-1)!;
  const ticks: DistanceTick[] = [];
  for (let m = step; m < lengthM - step / 3; m += step) {
    ticks.push({ m, label: m < 1000 ? `${m} m` : `${m / 1000} km` });
  }
  return ticks;
}
