// What a drawn frame shows from so far away: the ground near by, the range's overview or the globe, between
// clipping distances that fit; and whether any sky is in the picture.
import { type Color, Frustum, Vector3 } from 'three';
import { EARTH_R } from '../../geo/globe-bend.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import { cameraPlanes, OV_SHOW_D, PLANES_D1 } from '../../geo/view-ramps.ts';
import { frustumOf } from '../../merc/cut/screen-size.ts';
import { isBeyondGround, mainGround } from '../gestures/range-ground.ts';
import { savingsOff } from '../loop/perf-off.ts';
import type { MapContext } from '../map-context.ts';
import { FAR_D } from '../plan/plan-parameters.ts';
import type { OverviewTerrain } from '../ports/overview.ts';
import { horizonColour } from './horizon.ts';

/** CSS pixels over which the outermost ground melts into the relief. */
const MELTING_PX = 100;
/** Share of the distance that the overview's relief sinks under the ground drawn on it. */
const RELIEF_DROP = 0.002;
/** The globe lies deeper than the relief, whether that sinks or not. */
const GLOBE_DROP = { alone: 0.0004, under: 0.003 } as const;
const FEATHER_M = 150_000;
const CORNERS = [
  [-1, -1],
  [1, -1],
  [-1, 1],
  [1, 1],
] as const;

export function createFarFrame(
  ctx: MapContext,
): Pick<MapContext, 'ovShowing' | 'ovFrame' | 'skyCull'> {
  const { camera, env } = ctx;
  const { S } = env;
  const off = savingsOff(env.q);
  const towards = new Vector3();
  const view = new Frustum();
  let wasAlone = false;

  const ovShowing = (d = ctx.viewDistance()) => d >= OV_SHOW_D && S.ov?.terrain.ready === true;

  function setPlanes(d: number): void {
    let { near, far } = cameraPlanes(d);
    if (S.bend) {
      near = Math.max(near, d / 250);
      far = Math.max(far, 1.2 * Math.sqrt(d * (2 * EARTH_R + d)) + d);
    }
    if (camera.near === near && camera.far === far) return;
    camera.near = near;
    camera.far = far;
    camera.updateProjectionMatrix();
  }

  function showGlobe(d: number, isAlone: boolean): void {
    if (!S.globe || !S.ts) return;
    const { shared } = S.ts;
    const isOn = d >= FAR_D || S.gk > 0;
    const drop = d * (isAlone ? GLOBE_DROP.alone : GLOBE_DROP.under);
    if (S.globe.update(S.bend, isOn, drop, shared.sunDir.value)) ctx.poke();
    shared.ovFeather.value = isOn && S.globe.u.hasEarth.value ? FEATHER_M : 0;
  }

  /** The view shows about as much around its look point as it is away, and past a slope all down to the sea. */
  function seesBeyondGround(d: number): boolean {
    const { x, y, z } = ctx.controls.target;
    const reachM = d * Math.max(1, y / Math.max(1, camera.position.y - y));
    return CORNERS.some(([e, s]) => isBeyondGround(S, x + e * reachM, z + s * reachM));
  }

  /** Coarse mountains would stand out of the finer ones on them, unless all lie flat or there are no others. */
  function holeIn(d: number): WorldCorners | null {
    const { frame, region, merc } = S;
    const { x, z } = ctx.controls.target;
    const isWhole = d >= FAR_D || ctx.flatCur === 1 || Number.isNaN(ctx.cameraGroundAt(x, z));
    return isWhole || !frame || !region || !merc?.cov ? null : mainGround(frame, region, merc.cov);
  }

  /** Around a hole only what haze leaves to see is drawn, and nothing that lies inside it. */
  function trim(relief: OverviewTerrain, [west, north, east, south]: WorldCorners): void {
    const { x, z } = camera.position;
    const reachM = S.ts?.shared.fogFar.value ?? 0;
    for (const { rect, mesh } of relief.nodes.values()) {
      const [w, n] = rect;
      const [e, s] = [w + rect[2], n + rect[3]];
      const awayM = Math.hypot(Math.max(w - x, 0, x - e), Math.max(n - z, 0, z - s));
      const isInside = w >= west && n >= north && e <= east && s <= south;
      if (isInside || awayM > reachM) mesh.visible = false;
    }
  }

  function showRelief(relief: OverviewTerrain, d: number, isAlone: boolean): void {
    relief.setVisible(relief.ready);
    if (!relief.ready || !S.ts) return;
    relief.cull(frustumOf(camera, view), S.bend);
    const { ovDrop, ovHole, topoMpp } = S.ts.shared;
    ovDrop.value = isAlone ? 0 : d * RELIEF_DROP;
    ovHole.value.set(0, 0, 0, 0);
    const hole = isAlone ? null : holeIn(d);
    if (!hole) return;
    const [west, north, east, south] = hole;
    const rimM = MELTING_PX * topoMpp.value;
    ovHole.value.set(west + rimM, north + rimM, east - rimM, south - rimM);
    trim(relief, hole);
  }

  return {
    ovShowing,

    ovFrame(d) {
      const { ov, merc } = S;
      if (!ov) return;
      setPlanes(d);
      // A page that opened on a view of its own asks for the overview once the camera leaves the ground, upward or
      // over its edge, one that opened on the whole range for what lies around it after the first picture.
      const isPart = !S.firstPass && !ov.loadP && !ov.failed;
      if ((d > PLANES_D1 || seesBeyondGround(d)) && (!ov.wanted || isPart)) void env.ovLoad();
      const isAlone = ovShowing(d);
      if (merc) merc.group.visible = !isAlone;
      showRelief(ov.terrain, d, isAlone);
      // Its meshes would wear the blurred snow until the camera rests.
      if (isAlone && !wasAlone) ctx.ovL1Pass();
      wasAlone = isAlone;
      showGlobe(d, isAlone);
    },

    skyCull() {
      // The ground ends in the haze, below the horizon.
      const groundEnd = -camera.position.y / (S.ts?.shared.fogFar.value ?? Infinity);
      // Steepness peaks at a corner, as long as one looks down.
      const seesSky =
        off.has('sky') ||
        CORNERS.some(([right, up]) => {
          const { x, y, z } = towards.set(right, up, 1).unproject(camera).sub(camera.position);
          return y > groundEnd * Math.hypot(x, z);
        });
      ctx.sky.visible = seesSky;
      if (seesSky) return;
      horizonColour(ctx.skyBg.uniforms, ctx.scene.background as Color);
    },
  };
}
