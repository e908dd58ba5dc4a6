// What field reports get of the map, the terrain and the shown day.
import { innsbruckToday } from '../../core/days/dates.ts';
import { FINE } from '../../forecast/records.ts';
import { slopeRange } from '../../ground/readouts/slope-range.ts';
import { slopeAspectAt, slopeStepAt } from '../../ground/readouts/slope-readout.ts';
import type { ReportsHost } from '../../reports/host.ts';
import { type GroundPoint, valueAt } from '../../spot/spot-reading.ts';
import { createSquareMarker } from '../../spot/square-marker.ts';
import { keepSteps } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';

/** The picture's width at the spot, and how near and far the camera goes for it. */
const VIEW_M = 200;
const NEAREST_M = 200;
const FARTHEST_M = 1200;
/** From straight down. */
const TILT_RAD = 0.9;
/** By less, only the ground's own heights move the look point. */
const MOVED_M = 1;
/** Dark faces are to be readable in the pictures. */
const SHADE = 0.5;

const tenth = (metres: number) => Math.round(metres * 10) / 10;
const cmOf = (metres: number) => (Number.isFinite(metres) ? 100 * metres : null);

export interface ReportsHostParts {
  /** The map no longer goes where the person goes. The answer has it do so again, if it did. */
  stopFollowing(): () => void;
}

export function createReportsHost(
  ctx: ShellContext,
  { stopFollowing }: ReportsHostParts,
): ReportsHost {
  const { $, S, env, map, neighbours, runtime } = ctx;
  const { squareAt, setHighlight } = createSquareMarker(ctx);
  let framed: GroundPoint = { x: Number.NaN, z: Number.NaN };
  let cross = framed;
  /** To the map as it was before the report. */
  let goBack = () => {};

  function lookPlain(): void {
    map.applyLayerUniforms(true);
    map.poke();
  }

  return {
    squareAt,
    setHighlight,
    target() {
      if (map.fly) return cross;
      const look = map.target();
      // Ground that is still coarse would lie elsewhere under the cross, though nobody has moved it.
      if (Math.hypot(look.x - framed.x, look.z - framed.z) < MOVED_M) cross = framed;
      else {
        const top = Number.parseFloat($('rpReticle').style.top) || innerHeight / 4;
        // The look point drifts off steep ground as the map is panned.
        const { x, z } = map.hitAt(innerWidth / 2, top) ?? look;
        cross = { x, z };
      }
      return cross;
    },
    geo: (x, z) => S.frame?.toGeo(x, z) ?? [Number.NaN, Number.NaN],
    modelAt(x, z) {
      const shown = env.row();
      // The example's snow is last winter's: a report would be compared with it for good.
      const row = shown?.isExample ? null : shown;
      const reading = row && valueAt(S, { x, z });
      const isSinceLastNight = row?.rel === 0 && S.since === 1;
      return {
        depthCm: reading && cmOf(reading.depth),
        changeCm: reading && isSinceLastNight ? cmOf(reading.change) : null,
        res: reading && (reading.product === FINE ? '30 m' : '120 m'),
        product: reading?.product ?? null,
        date: row?.date ?? null,
        // Stations have changed what the run said.
        run: reading?.field.isCorrected ? null : ((row?.fine ?? row?.coarse)?.run ?? null),
      };
    },
    terrainAt(x, z, accM) {
      const { ts } = S;
      if (!ts) return null;
      const slopes = slopeRange((a, b) => slopeAspectAt(ts, a, b), x, z, Math.max(1, accM));
      const [heightM, stepM, resM] = [
        ts.sightHeightAt(x, z),
        slopeStepAt(ts, x, z),
        ts.finestResAt(x, z),
      ];
      if (!slopes || ![heightM, stepM, resM].every(Number.isFinite)) return null;
      return {
        elev_m: Math.round(heightM),
        slope_deg: Math.round(slopes.slope),
        slope_min_deg: Math.round(slopes.min),
        slope_max_deg: Math.round(slopes.max),
        aspect_deg: Math.round(slopes.aspect),
        step_m: tenth(stepM),
        res_m: tenth(resM),
      };
    },
    day() {
      const today = innsbruckToday(runtime.nowMs());
      const shown = env.row()?.date ?? null;
      return {
        today,
        shown,
        shownIsToday: shown === today,
        todayPublished: S.rows.some(
          ({ date, any, isExample }) => any && !isExample && date === today,
        ),
      };
    },
    region: () => S.region?.id ?? 'alps',
    showToday() {
      const index = S.rows.findIndex(({ date }) => date === innsbruckToday(runtime.nowMs()));
      if (index >= 0) void ctx.setDate(index, { fromUser: true });
    },
    frame(lon, lat) {
      const [x, z] = S.frame?.toWorld(lon, lat) ?? [Number.NaN, Number.NaN];
      framed = { x, z };
      cross = framed;
      const halfFov = (map.cameraFov() * Math.PI) / 360;
      const dist = VIEW_M / (2 * Math.tan(halfFov) * (innerWidth / innerHeight));
      map.flyTo(lon, lat, {
        phi: TILT_RAD,
        dist: Math.min(FARTHEST_M, Math.max(NEAREST_M, dist)),
      });
    },
    enter() {
      const view = map.view.camera();
      const followAgain = stopFollowing();
      goBack = () => {
        void map.view.flyTo(view);
        followAgain();
      };
      neighbours.mapOv.closeCard();
      document.body.classList.add('reporting');
      ctx.syncLabelRoom();
      map.setShadeMix(SHADE);
      lookPlain();
    },
    leave() {
      document.body.classList.remove('reporting');
      ctx.syncLabelRoom();
      setHighlight(null, null, false);
      map.applyLayerUniforms();
      map.setShadeMix(1);
      map.armRestPass(); // land cover and danger have made way for the report
      neighbours.topo.refresh();
      env.frameAboveCard();
      goBack();
    },
    openSheet() {
      ctx.openSheet('sheetReport');
      env.frameAboveCard();
    },
    closeSheet: () => ctx.closeSheet('sheetReport'),
    keepSteps: (count) => keepSteps(ctx.overlays, history, count),
    hold() {
      if (map.layerHeld()) lookPlain();
    },
    toast: env.toast,
    announce: () => void window.dispatchEvent(new Event('brelkan:outbox')),
  };
}
