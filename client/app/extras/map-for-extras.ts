// The map as whatever lies on it knows it.
import type { ShellContext } from '../shell-context.ts';

/**
 * What may change over time, such as the frame, region or date, is handed out as a function, so a
 * caller gets the value of the moment and not the one from when this object was made.
 */
export const mapForExtras = ({ S, env, map, roots, runtime }: ShellContext) => ({
  scene: map.scene,
  camera: map.camera,
  clock: runtime,
  root: roots.SITE,
  ts: () => S.ts,
  frame: () => S.frame,
  region: () => S.region?.id ?? null,
  target: map.target,
  viewDist: map.viewDistance,
  poke: map.poke,
  still: () => !map.camMoving() && S.lodBusy === 0,
  date: () => env.row()?.date ?? null,
  reporting: () => env.reportingMap(),
});
