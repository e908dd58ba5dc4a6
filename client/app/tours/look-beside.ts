// Where the camera has to look for a place to show in the middle of what the panels leave of the map. Pure.
import { type Camera, Vector3 } from 'three';

export interface Room {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

const ray = new Vector3();

/**
 * From the place to the look point, x east and z south, on level ground; both in the map's metres. `room` is in CSS
 * pixels of the canvas, whose size `window` is.
 */
export function lookBeside(
  camera: Camera,
  look: { readonly x: number; readonly y: number; readonly z: number },
  room: Room,
  window: { readonly width: number; readonly height: number },
): readonly [x: number, z: number] {
  const [right, down] = [(room.l + room.r) / window.width, (room.t + room.b) / window.height];
  ray
    .set(right - 1, 1 - down, 0)
    .unproject(camera)
    .sub(camera.position);
  const times = (look.y - camera.position.y) / ray.y;
  const { x, y, z } = camera.position;
  const aside = [look.x - x - times * ray.x, look.z - z - times * ray.z] as const;
  // Towards the horizon a place would shrink to a dot: it shows lower than the middle, and nearer.
  const most = Math.hypot(look.x - x, look.y - y, look.z - z) / Math.hypot(...aside);
  return times > 0 && most > 0
    ? [aside[0] * Math.min(1, most), aside[1] * Math.min(1, most)]
    : [0, 0];
}
