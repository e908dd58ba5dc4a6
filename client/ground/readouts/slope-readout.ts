// Slope and aspect at a point, as every readout shows them: over the same nine samples, with the same
// reach and gain, as the ground shader colours its slope layer. Pure.
import { t } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';
import { clamp01, smooth } from '../../shading/colour.ts';
import {
  applySlopeGain,
  SLOPE_BREAK_HI,
  SLOPE_BREAK_LO,
  SLOPE_CLIFF_DEG,
  SLOPE_CLIFF_RELIEF_M,
  slopeFootM,
  slopeGainM,
} from '../../shading/slope.ts';
import type { GroundQuestions, HeightFunction, SlopeAspect } from '../ground-questions.ts';

const SLOPE_STEP_FLOOR_M = 2;

/** World coordinates of the lines that a stencil's outer samples lie on. */
export interface StencilLines {
  readonly xl: number;
  readonly xr: number;
  readonly zu: number;
  readonly zd: number;
}

export interface SlopeOptions {
  /** A second, wider reach in metres, 0 for none. */
  readonly skiReach?: number;
  readonly gain?: number;
  /** Where heights end near by, the lines move in. */
  readonly axes?: (reachM: number) => StencilLines;
}

export interface SlopeParams extends SlopeOptions {
  readonly reach: number;
}

type Store = Pick<
  GroundQuestions,
  'finestHeightAt' | 'finestResAt' | 'slopeAspectAt' | 'slopeReachAt'
>;

export function slopeStepFromRes(resM: number): number {
  return Number.isFinite(resM) ? Math.max(slopeFootM(resM), SLOPE_STEP_FLOOR_M) : Number.NaN;
}

/** Metres to either side over which a slope is measured there; NaN where no terrain is loaded. */
export function slopeStepAt(store: Store, x: number, z: number): number {
  const reachM = store.slopeReachAt(x, z);
  if (Number.isFinite(reachM)) return Math.max(reachM, SLOPE_STEP_FLOOR_M);
  return slopeStepFromRes(store.finestResAt(x, z));
}

function slopeParamsAt(store: Store | null, x: number, z: number): SlopeParams | null {
  if (!store) return null;
  const reach = slopeStepAt(store, x, z);
  if (!Number.isFinite(reach)) return null;
  return { reach, skiReach: 0, gain: slopeGainM(store.finestResAt(x, z), reach) };
}

export function slopeAspectAt(store: Store, x: number, z: number): SlopeAspect | null {
  const drawn = store.slopeAspectAt(x, z);
  if (drawn !== undefined) return drawn;
  const params = slopeParamsAt(store, x, z);
  return params && slopeAspect((a, b) => store.finestHeightAt(a, b), x, z, params.reach, params);
}

interface Stencil {
  /** Metres a metre. */
  readonly east: number;
  readonly north: number;
  readonly deg: number;
  readonly reliefM: number;
  /** How far the middle lies off its neighbours. */
  readonly curvatureM: number;
}

const mean = (a: number, b: number) => (a + b) / 2;
const mix = (a: number, b: number, t: number) => a + (b - a) * t;

function stencil(
  heightAt: HeightFunction,
  x: number,
  z: number,
  middle: number,
  { xl, xr, zu, zd }: StencilLines,
): Stencil | null {
  // Asked thousands of times along a line: it makes no lists.
  const nw = heightAt(xl, zu);
  const nn = heightAt(x, zu);
  const ne = heightAt(xr, zu);
  const ww = heightAt(xl, z);
  const ee = heightAt(xr, z);
  const sw = heightAt(xl, zd);
  const ss = heightAt(x, zd);
  const se = heightAt(xr, zd);
  const highest = Math.max(nw, nn, ne, ww, middle, ee, sw, ss, se);
  const lowest = Math.min(nw, nn, ne, ww, middle, ee, sw, ss, se);
  if (!Number.isFinite(highest - lowest)) return null;
  const east = (ne + ee + se - (nw + ww + sw)) / (3 * (xr - xl));
  const north = (nw + nn + ne - (sw + ss + se)) / (3 * (zd - zu));
  return {
    east,
    north,
    deg: (Math.atan(Math.hypot(east, north)) * 180) / Math.PI,
    reliefM: highest - lowest,
    curvatureM: Math.abs(mean(ee, ww) - middle) + Math.abs(mean(ss, nn) - middle),
  };
}

export function slopeAspect(
  heightAt: HeightFunction,
  x: number,
  z: number,
  reach: number,
  options: SlopeOptions = {},
): SlopeAspect | null {
  const {
    skiReach = 0,
    gain = 1,
    axes = (r: number) => ({ xl: x - r, xr: x + r, zu: z - r, zd: z + r }),
  } = options;
  const middle = heightAt(x, z);
  const near = stencil(heightAt, x, z, middle, axes(reach));
  if (!near) return null;
  let { deg, east, north } = near;
  if (skiReach > reach + 0.1) {
    // Smooth slopes are read over the length of a turn, breaks and cliffs where they are.
    const wide = stencil(heightAt, x, z, middle, axes(skiReach));
    if (wide) {
      const span = SLOPE_BREAK_HI - SLOPE_BREAK_LO;
      const atBreak = smooth(clamp01((wide.curvatureM - SLOPE_BREAK_LO) / span));
      deg = mix(wide.deg, near.deg, atBreak);
      east = mix(wide.east, near.east, atBreak);
      north = mix(wide.north, near.north, atBreak);
    }
    const isCliff = near.deg >= SLOPE_CLIFF_DEG && near.reliefM > SLOPE_CLIFF_RELIEF_M;
    if (isCliff && near.deg > deg) ({ deg, east, north } = near);
  }
  const facing = (Math.atan2(-east, -north) * 180) / Math.PI;
  return { slope_deg: applySlopeGain(deg, gain), aspect_deg: (facing + 360) % 360 };
}

/** Heights that lie closer tell hardly other slopes. */
const FINE_M = 8;
const COARSER = 6;

/**
 * Whether what is told of the ground there comes from far coarser ground than there is, as where one looks from afar, or
 * from the relief of the whole range alone: a steep face may be told as a gentle one.
 */
export function isCoarseAt(
  store: Pick<GroundQuestions, 'finestResAt' | 'availableResAt'>,
  x: number,
  z: number,
): boolean {
  const drawnM = store.finestResAt(x, z);
  return Number.isNaN(drawnM) || drawnM > COARSER * Math.max(FINE_M, store.availableResAt(x, z));
}

/** Flatter ground faces nowhere. */
export const LEAST_FACING_DEG = 2;

export function slopeAspectText(ground: SlopeAspect | null): string {
  if (!ground || !Number.isFinite(ground.slope_deg) || !Number.isFinite(ground.aspect_deg)) {
    return '–';
  }
  const { slope_deg: slope, aspect_deg: aspect } = ground;
  if (slope < LEAST_FACING_DEG) return `${Math.round(slope)}°`;
  return `${Math.round(slope)}° · ${t(compass8(aspect))} (${Math.round(aspect) % 360}°)`;
}
