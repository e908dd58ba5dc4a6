// The shape of an aspect rose: eight petals, numbered from north clockwise. x goes right, y down. Pure.

/** Middle of a petal to the middle of the next, in degrees. */
const STEP_DEG = 45;

/** The petal in whose direction a point lies, seen from the middle. */
export function octantAt(dx: number, dy: number): number {
  const deg = (Math.atan2(dx, -dy) * 180) / Math.PI + 360;
  return Math.floor(((deg + STEP_DEG / 2) % 360) / STEP_DEG);
}

/** Outline of a petal between two radii; `gapDeg` parts it from its neighbours. */
export function petalPath(
  octant: number,
  cx: number,
  cy: number,
  r0: number,
  r1: number,
  gapDeg = 3,
): string {
  const half = (STEP_DEG - gapDeg) / 2;
  const at = (radius: number, side: number) => {
    const rad = ((octant * STEP_DEG + side * half) * Math.PI) / 180;
    const [x, y] = [cx + radius * Math.sin(rad), cy - radius * Math.cos(rad)];
    return `${Number(x.toFixed(2))} ${Number(y.toFixed(2))}`;
  };
  return `M${at(r1, -1)}A${r1} ${r1} 0 0 1 ${at(r1, 1)}L${at(r0, 1)}A${r0} ${r0} 0 0 0 ${at(r0, -1)}Z`;
}
