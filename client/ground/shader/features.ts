// What the ground's program is compiled with. All else in it runs for each pixel of a device that draws in software,
// also what a layer that is not shown would need; and optional samplers come only while they show.
import { COVER_IDS, type CoverId } from '../../core/map-layers.ts';
import { EMPTY_RGBA } from '../placeholders.ts';
import { TERRAIN_MODES } from './layer-codes.ts';
import type { SharedUniforms } from './terrain-uniforms.ts';

export interface ShaderFeatures {
  AVY: boolean;
  /** Slope and aspect are read from dozens of heights around each pixel. */
  SLOPES: boolean;
  LANDCOVER: boolean;
  CAST_SHADOWS: boolean;
}

type Feature = keyof ShaderFeatures;

/** What each cover is drawn by. */
export const COVER_FEATURES: Readonly<Record<CoverId, Feature>> = {
  slope: 'SLOPES',
  aspect: 'SLOPES',
  landcover: 'LANDCOVER',
  avalanche: 'AVY',
};

export const noFeatures = (): ShaderFeatures => ({
  AVY: false,
  SLOPES: false,
  LANDCOVER: false,
  CAST_SHADOWS: false,
});

const FEATURES = Object.keys(noFeatures()) as readonly Feature[];
const featureByMode = new Map(COVER_IDS.map((id) => [TERRAIN_MODES[id], COVER_FEATURES[id]]));

/** What a layer is drawn by beside the ground itself, by its code. */
export const featureOf = (layer: number): Feature | undefined => featureByMode.get(layer);

/** What they follow from. */
export type Shown = Pick<SharedUniforms, 'layerMode' | 'prevMode' | 'prevMix' | 'csTex'>;

/** Answers whether they have changed. A layer that fades out still needs its own, and one that has yet to come in none. */
export function syncFeatures(features: ShaderFeatures, shared: Shown): boolean {
  const { layerMode, prevMode, prevMix } = shared;
  const now = prevMix.value < 1 ? featureOf(layerMode.value) : undefined;
  const before = prevMix.value > 0 ? featureOf(prevMode.value) : undefined;
  const hasShadows = shared.csTex.value !== EMPTY_RGBA;
  let hasChanged = false;
  for (const feature of FEATURES) {
    const isOn =
      feature === now || feature === before || (feature === 'CAST_SHADOWS' && hasShadows);
    hasChanged ||= features[feature] !== isOn;
    features[feature] = isOn;
  }
  return hasChanged;
}

export const definesOf = (features: ShaderFeatures): Partial<Record<Feature, 1>> =>
  Object.fromEntries(
    FEATURES.filter((feature) => features[feature]).map((feature) => [feature, 1]),
  );
