// A plane through a tour's points, and the rounded box around them on it.

/** World metres: x east, y up (drawn height), z south. */
export interface Point3 {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}
export type GroundPoint = Pick<Point3, 'x' | 'z'>;

interface Plane {
  /** Degrees, and the bearing in which it falls. */
  readonly slope: number;
  readonly down: number;
  /** Share of the spread of heights that it explains. */
  readonly r2: number;
  /** Metres of height for each metre east, and south. */
  readonly gx: number;
  readonly gz: number;
  readonly mean: Point3;
}

export interface PlaneFit extends Plane {
  readonly planeBox: PlaneBox | null;
}

export interface PlaneBox extends Pick<Plane, 'gx' | 'gz' | 'slope' | 'down' | 'r2'> {
  /** Near left, near right, far right, far left, as seen along the bearing. */
  readonly corners: readonly Point3[];
  readonly footprint: readonly GroundPoint[];
  /** The outline, from the middle of its near edge and back there. */
  readonly ring: readonly GroundPoint[];
  readonly cornerRadius: number;
  readonly center: Point3;
  readonly az: number;
  /** Least and greatest offset from the centre, across and along the bearing. */
  readonly u: readonly [number, number];
  readonly v: readonly [number, number];
  readonly width: number;
  readonly depth: number;
  readonly right: readonly [x: number, z: number];
  readonly forward: readonly [x: number, z: number];
}

const RAD = Math.PI / 180;
const ORIGIN: Point3 = { x: 0, y: 0, z: 0 };
/** Keeps a tour along one line from tilting the plane across it, where it has no width. */
const RIDGE = 0.02;
const LEAST_MARGIN_M = 70;
const MARGIN = 0.09;
const CORNER = 0.18;
const ARC_STEPS = 6;

export const bearing = (deg: number) => ((deg % 360) + 360) % 360;

function plane(pts: readonly Point3[]): Plane {
  const level = { slope: 0, down: 0, r2: 0, gx: 0, gz: 0 };
  if (pts.length === 0) return { ...level, mean: ORIGIN };
  const average = (axis: keyof Point3) => pts.reduce((sum, p) => sum + p[axis], 0) / pts.length;
  const mean = { x: average('x'), y: average('y'), z: average('z') };
  const offsets = pts.map((p) => [p.x - mean.x, p.z - mean.z, p.y - mean.y] as const);
  const sum = (i: 0 | 1 | 2, j: 0 | 1 | 2) => offsets.reduce((all, o) => all + o[i] * o[j], 0);
  const ridge = RIDGE * (sum(0, 0) + sum(1, 1));
  const xx = sum(0, 0) + ridge;
  const zz = sum(1, 1) + ridge;
  const xz = sum(0, 1);
  const xy = sum(0, 2);
  const zy = sum(1, 2);
  const yy = sum(2, 2);
  const det = xx * zz - xz * xz;
  if (!(det > 0 && yy > 0)) return { ...level, mean };
  const gx = (xy * zz - zy * xz) / det;
  const gz = (zy * xx - xy * xz) / det;
  const rest = offsets.reduce((all, [x, z, y]) => all + (y - gx * x - gz * z) ** 2, 0);
  return {
    slope: Math.atan(Math.hypot(gx, gz)) / RAD,
    down: bearing(Math.atan2(-gx, gz) / RAD),
    r2: Math.max(0, 1 - rest / yy),
    gx,
    gz,
    mean,
  };
}

export function fitPlane(pts: readonly Point3[]): PlaneFit {
  const fit = plane(pts);
  const az = fit.slope ? bearing(fit.down + 180) : 0;
  return { ...fit, planeBox: buildPlaneBox(pts, fit, az) };
}

/** `az` is the bearing along which the box lies. */
export function buildPlaneBox(pts: readonly Point3[], fit: Plane | null, az = 0): PlaneBox | null {
  const center = fit?.mean ?? pts[0];
  if (!center || pts.length === 0) return null;
  const { gx, gz, slope, down, r2 } = fit ?? { gx: 0, gz: 0, slope: 0, down: 0, r2: 0 };
  const cos = Math.cos(az * RAD);
  const sin = Math.sin(az * RAD);
  const right = [cos, sin] as const;
  const forward = [sin, -cos] as const;

  const along = ([ax, azz]: readonly [number, number]) => {
    const offsets = pts.map((p) => (p.x - center.x) * ax + (p.z - center.z) * azz);
    const least = offsets.reduce((a, b) => Math.min(a, b));
    const greatest = offsets.reduce((a, b) => Math.max(a, b));
    const margin = Math.max(LEAST_MARGIN_M, MARGIN * (greatest - least));
    return { span: [least - margin, greatest + margin] as const, margin };
  };
  const across = along(right);
  const ahead = along(forward);
  const [u0, u1] = across.span;
  const [v0, v1] = ahead.span;
  const width = u1 - u0;
  const depth = v1 - v0;
  const cornerRadius = Math.min(across.margin, ahead.margin, CORNER * width, CORNER * depth);

  const onGround = (u: number, v: number): GroundPoint => ({
    x: center.x + u * right[0] + v * forward[0],
    z: center.z + u * right[1] + v * forward[1],
  });
  const footprint = [onGround(u0, v0), onGround(u1, v0), onGround(u1, v1), onGround(u0, v1)];
  const corners = footprint.map(({ x, z }) => {
    return { x, y: center.y + gx * (x - center.x) + gz * (z - center.z), z };
  });

  // From the near edge's middle to the right and around, so that no corner holds the joint.
  const nearMiddle = onGround((u0 + u1) / 2, v0);
  const turns = [
    { u: u1 - cornerRadius, v: v0 + cornerRadius, from: -90 },
    { u: u1 - cornerRadius, v: v1 - cornerRadius, from: 0 },
    { u: u0 + cornerRadius, v: v1 - cornerRadius, from: 90 },
    { u: u0 + cornerRadius, v: v0 + cornerRadius, from: 180 },
  ];
  const arcs = turns.flatMap(({ u, v, from }) =>
    Array.from({ length: ARC_STEPS + 1 }, (_, step) => {
      const angle = (from + (90 * step) / ARC_STEPS) * RAD;
      return onGround(u + cornerRadius * Math.cos(angle), v + cornerRadius * Math.sin(angle));
    }),
  );
  const [nearLeft, nearRight, farRight, farLeft] = footprint as [
    GroundPoint,
    GroundPoint,
    GroundPoint,
    GroundPoint,
  ];
  const bends = cornerRadius > 0.001 ? arcs : [nearRight, farRight, farLeft, nearLeft];
  return {
    corners,
    footprint,
    ring: [nearMiddle, ...bends, nearMiddle],
    cornerRadius,
    center,
    az: bearing(az),
    u: across.span,
    v: ahead.span,
    width,
    depth,
    right,
    forward,
    gx,
    gz,
    slope,
    down,
    r2,
  };
}
