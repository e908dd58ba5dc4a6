// Measures from a place to where the mouse points, or to what the crosshair points at while a finger moves the map.
import type { PerspectiveCamera, Scene } from 'three';
import { afterQuiet } from '../../core/after-quiet.ts';
import { t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import type { Clock } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import { isCoarseAt } from '../../ground/readouts/slope-readout.ts';
import type { ScreenPoint } from '../../look/place-in-view.ts';
import type { MeasureTool } from '../../neighbours/measure.ts';
import type { LineSource } from '../../route/line/sample-line.ts';
import { createRouteTerrain, type RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { MapGround } from '../gpx/gpx-host.ts';
import type { ProfileStrip } from '../strip/profile-strip.ts';
import type { StripOptions } from '../strip/strip-options.ts';
import { type Crosshair, createCrosshair } from './crosshair.ts';
import type { MeasurePanel, MeasureView } from './measure-panel.ts';
import {
  type MeasurePoint,
  type MeasureResult,
  measureLine,
  slopePieces,
} from './measured-line.ts';

const OWNER = 'measure';
/** Least time between two ends that a pointer or the crosshair moves. */
const LIVE_MS = 60;
/**
 * New snow along the line is told after so much quiet, and the ground under a line that is seen from afar is read: that
 * may be megabytes, too much for each pause on the way to its end.
 */
const QUIET_MS = 1200;
/** Metres within which the crosshair points where it did: a still camera causes no frame. */
const SAME_M = 0.05;
const LINE = {
  color: 0xffffff,
  width: 3.6,
  outlineColor: 0x000000,
  outlineAlpha: 0.85,
  dots: [0xfde047, 0xffffff],
} as const;
const FADE = { near: 1, far: 1.12 };

type Hit = Pick<GroundHit, 'x' | 'z'>;

export interface MeasureHost extends Required<Pick<StripOptions, 'fmtSnow' | 'since' | 'pending'>> {
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  readonly canvas: HTMLElement;
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  ground(): MapGround;
  /** The phone layout is on, which has no place for a profile. */
  phone(): boolean;
  /** A finger pressed last. */
  touched(): boolean;
  poke(): void;
  /** CSS pixels of the window. */
  pick(x: number, y: number): Hit | null;
  /** Of the map that no panel covers. */
  middle(): ScreenPoint;
  source(): LineSource;
  strip(): ProfileStrip;
  /** Where the strip stands while something is measured. */
  readonly stripSlot: HTMLElement;
  cursor(at: LonLat | null): void;
  readonly panel: MeasurePanel;
  onEnd(): void;
}

type FiledGround = Pick<RouteTerrainStore, 'ensureUnder' | 'forget' | 'resAt' | 'sampleAt'>;

export interface Measure extends Omit<MeasureTool, 'start'> {
  /** Without a place from the same one again. */
  start(hit?: Hit | null): boolean;
  /** Where it starts, and the end that has been chosen. */
  ends(): { readonly a: MeasurePoint | null; readonly b: MeasurePoint | null };
  /** The ground under the line has changed, or only the snow on it. */
  redrape(groundChanged?: boolean): void;
  frame(width: number, height: number, pixelRatio: number, exaggeration: number): void;
}

export function createMeasure(
  host: MeasureHost,
  filed: FiledGround = createRouteTerrain({ ts: () => host.ground().ts, after: host.clock.after }),
): Measure {
  const { clock, panel } = host;
  const line = new Draped(host.scene, { ...LINE, fog: { ts: () => host.ground().ts, ...FADE } });
  const heightAt = (x: number, z: number) => host.ground().ts?.finestHeightAt(x, z) ?? Number.NaN;

  let state: MeasureView['state'] = 'idle';
  let a: MeasurePoint | null = null;
  let b: MeasurePoint | null = null;
  let res: MeasureResult | null = null;
  let isLive = false;
  let isStale = false;
  let crosshair: Crosshair | null = null;
  let passedMs = Number.NEGATIVE_INFINITY;
  let cancelTrailing: (() => void) | undefined;
  let isStripShown = false;
  /** The end to which the ground has been read from its files. */
  let filedTo: MeasurePoint | null = null;

  function pointOf({ x, z }: Hit): MeasurePoint | null {
    const { frame } = host.ground();
    if (!frame) return null;
    const [lon, lat] = frame.toGeo(x, z);
    return { x, z, lon, lat };
  }

  function draw(): void {
    const { frame } = host.ground();
    const starts = a ? [{ ...a, kind: 0 as const }] : [];
    const ends = b ? [{ ...b, kind: 1 as const }] : [];
    line.setData(res ? slopePieces(res.line) : [], [...starts, ...ends]);
    if (frame) line.place(frame, heightAt);
    host.poke();
  }

  function render(): void {
    if (isStripShown) host.strip().set(OWNER, res ? [res.line] : []);
    panel.render({
      state,
      live: isLive,
      stale: isStale,
      phone: host.phone(),
      hasEnd: b !== null,
      res,
    });
  }

  onUnits(render);

  function measure(): void {
    const { ts, frame } = host.ground();
    const drawn = host.source();
    const isFiled = b !== null && b === filedTo;
    res = null;
    if (a && b && ts && frame) {
      const { resAt, sampleAt } = filed;
      const finestResAt = (x: number, z: number) => resAt(...frame.toGeo(x, z));
      res = isFiled
        ? measureLine(a, b, { finestResAt }, { ...drawn, sampleAt })
        : measureLine(a, b, ts, drawn);
    }
    draw();
    render();
    if (!isFiled) readGround();
  }
  /** From afar the map draws a line's ground too coarsely to tell how steep it is. */
  const readGround = afterQuiet(clock, QUIET_MS, async () => {
    const { ts } = host.ground();
    const to = b;
    const isCoarse = ts && [a, to].some((end) => end && isCoarseAt(ts, end.x, end.z));
    if (!res || !isCoarse || !(await filed.ensureUnder([res.line])) || b !== to) return;
    filedTo = to;
    measure();
  });
  const measureLater = afterQuiet(clock, QUIET_MS, () => {
    if (b) measure();
  });

  function setStale(on: boolean): void {
    isStale = on;
    crosshair?.setStale(on);
  }

  function stopTrailing(): void {
    cancelTrailing?.();
    cancelTrailing = undefined;
  }

  function setLive(on: boolean): void {
    isLive = on;
    setStale(false);
    stopTrailing();
    if (on) crosshair ??= createCrosshair();
    crosshair?.show(on);
  }

  /** The camera's last place is caught by a pass of its own. */
  function aim(isForced: boolean): void {
    if (!isLive || state !== 'picking') return;
    const nowMs = clock.ticksMs();
    if (!isForced && nowMs - passedMs < LIVE_MS) {
      cancelTrailing ??= clock.after(LIVE_MS + 5, () => {
        cancelTrailing = undefined;
        aim(true);
      });
      return;
    }
    passedMs = nowMs;
    host.camera.updateMatrixWorld(); // still that of the last frame
    const at = host.middle();
    crosshair?.place(at);
    const hit = host.pick(at.x, at.y);
    if (!hit) {
      if (!b || isStale) return;
      setStale(true);
      render();
      return;
    }
    const isSame = b && Math.abs(hit.x - b.x) <= SAME_M && Math.abs(hit.z - b.z) <= SAME_M;
    if (isSame && !isStale) return;
    setStale(false);
    b = pointOf(hit);
    measure();
  }

  host.canvas.addEventListener('pointermove', ({ clientX, clientY, pointerType }) => {
    if (state !== 'picking' || isLive || pointerType === 'touch') return;
    const nowMs = clock.ticksMs();
    if (nowMs - passedMs < LIVE_MS) return;
    passedMs = nowMs;
    const hit = host.pick(clientX, clientY);
    if (!hit) return;
    b = pointOf(hit);
    measure();
  });

  function showStrip(): void {
    isStripShown = true;
    const strip = host.strip();
    strip.claim(OWNER, {
      empty: () => t('The profile of the line appears here once it has an end point.'),
      onHover: host.cursor,
      fmtSnow: host.fmtSnow,
      pending: host.pending,
      since: host.since,
    });
    if (strip.el.parentElement !== host.stripSlot) host.stripSlot.append(strip.el);
  }

  function hideStrip(): void {
    if (!isStripShown) return;
    isStripShown = false;
    const strip = host.strip();
    if (strip.el.parentElement !== document.body) document.body.append(strip.el);
    strip.release(OWNER);
    host.cursor(null);
  }

  function end(): boolean {
    if (state === 'idle') return false;
    state = 'idle';
    [a, b, res] = [null, null, null];
    filed.forget();
    setLive(false);
    hideStrip();
    line.clear();
    render();
    host.poke();
    host.onEnd();
    return true;
  }

  return {
    get state() {
      return state;
    },
    ends: () => ({ a, b: state === 'done' ? b : null }),

    start(hit) {
      const from = hit ? pointOf(hit) : a;
      if (!from || !host.ground().ts) return false;
      state = 'picking';
      [a, b, res] = [from, null, null];
      setLive(host.touched());
      if (!host.phone()) showStrip();
      draw();
      render();
      aim(true);
      return true;
    },

    consume(hit) {
      if (state !== 'picking') return false;
      if (isLive || !hit) return true;
      b = pointOf(hit);
      state = 'done';
      measure();
      return true;
    },

    end,
    escape: end,

    redrape(groundChanged = true) {
      if (state === 'idle' || !line.has) return;
      if (groundChanged && line.redrape(heightAt)) {
        if (b) measure();
        host.poke();
      } else if (b) measureLater();
    },

    frame(width, height, pixelRatio, exaggeration) {
      aim(false);
      line.frame(width, height, pixelRatio, exaggeration);
    },
  };
}
