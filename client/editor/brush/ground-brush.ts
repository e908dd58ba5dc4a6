// The brush that paints on the ground: the paint under the hand, the paint that stays, and where the ground falls.
import { BufferGeometry, Mesh } from 'three';
import { afterQuiet } from '../../core/after-quiet.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { Brush } from '../../route/document/types.ts';
import type { TourEditorHost } from '../host.ts';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { GroundBrush } from '../rooms.ts';
import { createBrushGround } from './brush-ground.ts';
import { type BrushStroke, beginStroke, endStroke, moveStroke } from './brush-walk.ts';
import {
  bandAlong,
  bandAround,
  type FallBand,
  type FallLine,
  fallLines,
  heightsAround,
} from './fall-lines.ts';
import { PaintMask, writeAttribute } from './paint-mask.ts';
import { BRUSH_HEX, dryPaint, PAINT_LIFT, plainColour, wetPaint } from './paint-material.ts';
import { Streaks } from './streaks.ts';
import { beginAtPlace, endAtPlace, isAroundName, isNearPlace, type Tip } from './stroke-tips.ts';

const YELLOW = 0xfde047;
const SECTORS = 36;
/** Around the brush, in its radii, and its bounds in metres. */
const FLOW = { radii: 10, least: 400, most: 3000 };
const TOLD_M = 300;
const ROUTE_QUIET_MS = 250;
const GROUND_QUIET_MS = 900;
/** Of a frame, for paint whose ground has changed. */
const TRAILS_MS = 4;
/** Cells of the ground that are traced without a pause. */
const TRACE_SLICE = 60;

type Trail = Parameters<GroundBrush['setTrails']>[0][number];

/** In pieces, since an event of the pointer has no time for it; null once it is not wanted any more. */
async function trace(
  band: FallBand,
  heightAt: HeightFunction,
  isWanted: () => boolean,
): Promise<FallLine[] | null> {
  const found: FallLine[] = [];
  for (let from = 0; from < band.cells.length; from += TRACE_SLICE) {
    found.push(...fallLines(band, heightAt, from, from + TRACE_SLICE));
    await yieldTick();
    if (!isWanted()) return null;
  }
  return found;
}

/** `reached` hears of a stroke's course while it is painted, every few hundred metres. */
export function createGroundBrush(
  host: TourEditorHost,
  reached: (at: GroundPoint) => void = () => {},
): GroundBrush {
  const { runtime, scene } = host;
  const ground = createBrushGround(host);
  const live = wetPaint('A');
  const trailOf = {
    A: dryPaint('A'),
    B: dryPaint('B'),
    C: dryPaint('C'),
  } satisfies Record<Brush, unknown>;
  const trails = new Map<object, PaintMask>();
  let brush: Brush = 'A';
  let stroke: BrushStroke | null = null;
  /** Where the stroke began on a name. */
  let begun: Tip | null = null;
  let told: GroundPoint = [0, 0];
  let mask: PaintMask | null = null;
  /** The paint of the last stroke, until it is known whether that stays. */
  let wet: { readonly mask: PaintMask; readonly points: number; readonly radius: number } | null =
    null;

  const disc = new Mesh(new BufferGeometry(), live);
  disc.frustumCulled = false;
  disc.renderOrder = 8;
  disc.visible = false;
  scene.add(disc);

  /** Marks the brush's middle: over a crest it stays behind the pointer. */
  const dot = new Draped(scene, { dots: [YELLOW, YELLOW], dotSize: 11 });
  dot.dots.renderOrder = 13; // over the tour's own line
  // On the paint, which is lifted off the ground towards the eye.
  dot.shared.liftBase.value = PAINT_LIFT.leastM;
  dot.shared.liftDist.value = PAINT_LIFT.share;
  function showDot(at: GroundPoint): void {
    const frame = host.frame();
    if (!frame) return;
    const [lon, lat] = frame.toGeo(...at);
    dot.setData([], [{ lon, lat }]);
    dot.place(frame, ground.heightAt);
  }

  function start(at: GroundPoint): void {
    mask?.dispose();
    const { radius } = ground.local(at);
    stroke = beginStroke(at, radius);
    mask = new PaintMask(scene, live, radius, ground.heightAt);
    mask.stamp(at, at);
    showDot(at);
    showFlow(at, radius);
    tell(at);
  }

  function hideBrush(): void {
    disc.visible = false;
    dot.clear();
  }

  function setBrush(next: Brush): void {
    brush = next;
    live.uniforms.colour.value = plainColour(BRUSH_HEX[next]);
  }

  function showDisc(at: GroundPoint, radius: number): void {
    const [x, z] = at;
    const middle = ground.heightAt(x, z);
    disc.visible = Number.isFinite(middle);
    if (!disc.visible) return;
    const rim = (k: number, r: number) => {
      const angle = (2 * Math.PI * k) / SECTORS;
      const [px, pz] = [x + r * Math.cos(angle), z + r * Math.sin(angle)];
      const height = ground.heightAt(px, pz);
      return [px, Number.isFinite(height) ? height : middle, pz];
    };
    const centre = [x, middle, z];
    const positions = Array.from({ length: SECTORS }, (_, k) => {
      const [m0, m1] = [rim(k, radius / 2), rim(k + 1, radius / 2)];
      const [r0, r1] = [rim(k, radius), rim(k + 1, radius)];
      return [centre, m0, m1, m0, r0, m1, m1, r0, r1].flat();
    }).flat();
    writeAttribute(disc.geometry, 'position', positions, 3);
    const whole = Array(positions.length / 3).fill(1);
    writeAttribute(disc.geometry, 'inside', whole, 1);
    writeAttribute(disc.geometry, 'layers', whole, 1);
  }

  /** Once the event of the pointer has ended: its paint must not wait. */
  function tell(at: GroundPoint): void {
    told = at;
    runtime.after(0, () => reached(at));
  }

  /** Painting a whole stroke anew would take longer than an event of the pointer may. */
  function trailFor({ pts, radius, brush: own }: Trail): PaintMask {
    // Tours keep the radius to a tenth of a metre.
    if (wet?.points === pts.length && Math.abs(wet.radius - radius) < 0.1) {
      const { mask: painted } = wet;
      wet = null;
      painted.dry(trailOf[own]);
      return painted;
    }
    const trail = new PaintMask(scene, trailOf[own], radius, ground.heightAt);
    trail.path(pts);
    return trail;
  }

  function wipe(): void {
    wet?.mask.dispose();
    wet = null;
  }

  const flow = new Streaks(scene, { order: 12, opacity: 0.85, lift: 3.5, width: 1.6 });
  let traced: { readonly at: GroundPoint; readonly radius: number } | null = null;
  let isTracing = false;
  /** The ground has changed since. */
  let isStale = false;
  let flowAt: GroundPoint | null = null;
  let cancelFrame: (() => void) | null = null;

  /** Traced again only once the brush has moved on: the streaks themselves move in the shader. */
  function showFlow(at: GroundPoint, brushRadius: number): void {
    const radius = Math.min(FLOW.most, Math.max(FLOW.least, FLOW.radii * brushRadius));
    flowAt = at;
    const isNear =
      traced &&
      Math.hypot(at[0] - traced.at[0], at[1] - traced.at[1]) <= 0.5 * traced.radius &&
      Math.abs(radius - traced.radius) <= 0.25 * traced.radius;
    if (isNear && (flow.isShown || isTracing) && !isStale) return;
    traced = { at, radius };
    isStale = false;
    void traceFlow(traced);
  }

  async function traceFlow(wanted: NonNullable<typeof traced>): Promise<void> {
    const { at, radius } = wanted;
    isTracing = true;
    await yieldTick();
    if (wanted !== traced) return;
    const heightAt = heightsAround(at, radius, ground.heightAt);
    const found = await trace(bandAround(at, radius), heightAt, () => wanted === traced);
    if (!found) return;
    isTracing = false;
    flow.show(found);
    host.poke();
  }

  function flowOff(): void {
    hideBrush();
    if (!flowAt) return;
    flowAt = null;
    traced = null;
    isTracing = false;
    flow.hide();
    cancelFrame?.();
    cancelFrame = null;
    host.poke();
  }

  const route = new Streaks(scene, { order: 6, opacity: 0.75, lift: 3, width: 1.4 });
  let routeLines: Parameters<GroundBrush['setRoute']>[0] = [];
  let routeKey = '';
  let band: FallBand | null = null;
  async function traceRoute(): Promise<void> {
    band ??= bandAlong(routeLines);
    const own = band;
    const found = await trace(own, ground.heightAt, () => own === band);
    if (!found) return;
    if (found.length) route.show(found);
    else route.hide();
    host.poke();
  }
  const traceSoon = afterQuiet(runtime, ROUTE_QUIET_MS, () => void traceRoute());
  const traceLater = afterQuiet(runtime, GROUND_QUIET_MS, () => void traceRoute());

  return {
    flowOff,

    get active() {
      return stroke !== null;
    },

    begin(at, wanted, tip) {
      hideBrush();
      const hit = ground.pick(...at);
      const first = tip && (!hit || isNearPlace(hit, tip, ground)) ? tip.place : hit;
      if (!first) return false;
      setBrush(wanted);
      begun = tip;
      start(first);
      host.poke();
      return true;
    },

    move(x, y) {
      if (!stroke) return;
      if (begun && stroke.pts[0] !== begun.place) {
        // The ground behind the name was far away, and the pointer has yet to come down to the place.
        const hit = ground.pick(x, y);
        if (!isAroundName([x, y], begun, ground)) begun = null;
        else if (hit && isNearPlace(hit, begun, ground)) start(begun.place);
      }
      const painted = mask;
      moveStroke(stroke, [x, y], ground, (from, to, walked) => painted?.stamp(from, to, walked));
      const { dot: middle, radius } = stroke;
      showDot(middle);
      showFlow(middle, radius);
      if (Math.hypot(middle[0] - told[0], middle[1] - told[1]) > TOLD_M) tell(middle);
      host.poke();
    },

    end(tip) {
      const ended = stroke;
      const painted = mask;
      stroke = null;
      mask = null;
      hideBrush();
      host.poke();
      if (!ended || !painted || !endStroke(ended)) {
        painted?.dispose();
        return null;
      }
      const { radius, guarded } = ended;
      let pts: readonly GroundPoint[] = ended.pts;
      if (tip) pts = endAtPlace(pts, tip, ground);
      if (begun) pts = beginAtPlace(pts, begun, ground);
      if (pts !== ended.pts) painted.dispose();
      else wet = { mask: painted, points: pts.length, radius };
      return { pts, radius, guarded, brush };
    },

    hover(x, y, wanted) {
      const hit = stroke ? null : ground.pick(x, y);
      if (!hit) return;
      setBrush(wanted);
      const { radius } = ground.local(hit);
      showDisc(hit, radius);
      showDot(hit);
      showFlow(hit, radius);
      host.poke();
    },

    setTrails(wanted) {
      const keys = new Set(wanted.map(({ key }) => key));
      for (const [key, trail] of trails) {
        if (keys.has(key)) continue;
        trail.dispose();
        trails.delete(key);
      }
      for (const trail of wanted) {
        if (!trails.has(trail.key)) trails.set(trail.key, trailFor(trail));
      }
      host.poke();
    },

    setRoute(lines, key) {
      if (key === routeKey) return;
      routeLines = lines;
      routeKey = key;
      band = null;
      traceSoon();
    },

    frame(w, h, pixelRatio, exag) {
      dot.frame(w, h, pixelRatio, exag);
      for (const material of [live, ...Object.values(trailOf)]) material.uniforms.exag.value = exag;
      mask?.build();
      wipe();
      const lateMs = runtime.ticksMs() + TRAILS_MS;
      const isLate = () => runtime.ticksMs() > lateMs;
      const built = [...trails.values()].map((trail) => trail.build(isLate));
      if (built.includes(false)) runtime.nextFrame(() => host.poke());
      route.frame(w, h, exag);
      if (!flowAt || !traced) return;
      flow.frame(w, h, exag, runtime.ticksMs() / 1000, [flowAt, traced.radius]);
      cancelFrame ??= runtime.nextFrame(() => {
        cancelFrame = null;
        if (flowAt) host.poke();
      });
    },

    redrape() {
      dot.redrape(ground.heightAt);
      mask?.redrape();
      for (const trail of trails.values()) trail.redrape();
      // While ground comes in, the streaks under the hand stay until the brush has moved on.
      if (!stroke) isStale = true;
      if (routeLines.length) traceLater();
    },
  };
}
