// What the ground's program is compiled with. All else in it runs for each pixel of a device that draws in software,
// also what a layer that is not shown would need; and optional samplers come only while they show.
import { EMPTY_RGBA } from '../placeholders.ts';
import { LAYER_ASPECT, LAYER_AVALANCHE, LAYER_LANDCOVER, LAYER_SLOPE } from './layer-codes.ts';
import type { SharedUniforms } from './terrain-uniforms.ts';

export interface ShaderFeatures {
  AVY: boolean;
  /** Slope and aspect are read from dozens of heights around each pixel. */
  SLOPES: boolean;
  LANDCOVER: boolean;
  CAST_SHADOWS: boolean;
}

export const noFeatures = (): ShaderFeatures => ({
  AVY: false,
  SLOPES: false,
  LANDCOVER: false,
  CAST_SHADOWS: false,
});

/** Answers whether they have changed. A layer that fades out still needs its own. */
export function syncFeatures(features: ShaderFeatures, shared: SharedUniforms): boolean {
  const now = shared.layerMode.value;
  const before = shared.prevMix.value > 0 ? shared.prevMode.value : now;
  const { AVY, SLOPES, LANDCOVER, CAST_SHADOWS } = features;
  features.AVY = now === LAYER_AVALANCHE || before === LAYER_AVALANCHE;
  features.SLOPES = isSlopes(now) || isSlopes(before);
  features.LANDCOVER = now === LAYER_LANDCOVER || before === LAYER_LANDCOVER;
  features.CAST_SHADOWS = shared.csTex.value !== EMPTY_RGBA;
  return (
    AVY !== features.AVY ||
    SLOPES !== features.SLOPES ||
    LANDCOVER !== features.LANDCOVER ||
    CAST_SHADOWS !== features.CAST_SHADOWS
  );
}

const isSlopes = (layer: number) => layer === LAYER_SLOPE || layer === LAYER_ASPECT;

export function definesOf(features: ShaderFeatures): Partial<Record<keyof ShaderFeatures, 1>> {
  const { AVY, SLOPES, LANDCOVER, CAST_SHADOWS } = features;
  return {
    ...(AVY && { AVY: 1 }),
    ...(SLOPES && { SLOPES: 1 }),
    ...(LANDCOVER && { LANDCOVER: 1 }),
    ...(CAST_SHADOWS && { CAST_SHADOWS: 1 }),
  };
}
