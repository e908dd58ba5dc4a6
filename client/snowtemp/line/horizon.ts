// The terrain that stands around a place, as the sun and the snow's warmth meet it.

/** Metres above the sea so far to the east and the north, or NaN. */
export type HeightAround = (eastM: number, northM: number) => number;

const FIRST_M = 20;
const WIDEN = 0.12;

/** Radians above the horizontal for each bearing from the north clockwise; ground below counts as 0. */
export function horizonProfile(
  heightAt: HeightAround,
  ele: number,
  bearings = 24,
  rangeM = 4000,
): Float32Array {
  return Float32Array.from({ length: bearings }, (_, k) => {
    const az = (2 * Math.PI * k) / bearings;
    const [east, north] = [Math.sin(az), Math.cos(az)];
    let steepest = 0;
    for (let r = FIRST_M; r <= rangeM; r += Math.max(FIRST_M, WIDEN * r)) {
      const rise = (heightAt(east * r, north * r) - ele) / r;
      if (rise > steepest) steepest = rise;
    }
    return Math.atan(steepest);
  });
}

/** Share of the sky that flat ground sees. */
export const skyViewFactor = (horizon: Float32Array): number =>
  horizon.reduce((sum, angle) => sum + Math.cos(angle) ** 2, 0) / horizon.length;
