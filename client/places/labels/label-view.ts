// The view that one update places labels in, and where it shows a point.
import type { Vector3Like } from 'three';
import { type BendParams, curve, facesCamera } from '../../geo/globe-bend.ts';
import type { LabelView } from '../../map/ports/labels.ts';

export interface PlacingView extends Readonly<Omit<LabelView, 'moving' | 'fog' | 'curve'>> {
  /** The window in CSS pixels. */
  readonly w: number;
  readonly h: number;
  /** 0 on the flat map. */
  readonly exag: number;
  readonly eye: Vector3Like;
  /** Projection times view, by columns. */
  readonly matrix: ArrayLike<number>;
  readonly bend: BendParams | null;
  /** Every point of the screen counts as equally far: on the flat map, and from afar. */
  readonly isUniform: boolean;
}

/** In device coordinates. */
export interface Seen {
  nx: number;
  ny: number;
  nz: number;
}

const point = { x: 0, y: 0, z: 0 };

/** False for a point on the far side of the Earth. */
export function see(view: PlacingView, x: number, y: number, z: number, seen: Seen): boolean {
  const { bend, matrix: m } = view;
  point.x = x;
  point.y = y;
  point.z = z;
  if (bend) {
    curve(bend, point);
    if (!facesCamera(bend, point, view.eye)) return false;
  }
  const w = m[3] * point.x + m[7] * point.y + m[11] * point.z + m[15];
  seen.nx = (m[0] * point.x + m[4] * point.y + m[8] * point.z + m[12]) / w;
  seen.ny = (m[1] * point.x + m[5] * point.y + m[9] * point.z + m[13]) / w;
  seen.nz = (m[2] * point.x + m[6] * point.y + m[10] * point.z + m[14]) / w;
  return true;
}

export const screenX = ({ nx }: Seen, { w }: PlacingView): number => ((nx + 1) / 2) * w;
export const screenY = ({ ny }: Seen, { h }: PlacingView): number => ((1 - ny) / 2) * h;
