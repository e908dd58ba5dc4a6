// The numbers by which the ground shader knows what to draw.
import type { CoverId, SnowId } from '../../core/map-layers.ts';

/** The data layer, one at a time: `layerMode`, and `prevMode` while it fades out. */
export const LAYER_NONE = 0;
export const LAYER_SNOW = 1;
export const LAYER_POWDER = 2;
export const LAYER_SLOPE = 3;
export const LAYER_ASPECT = 4;
export const LAYER_LANDCOVER = 5;
export const LAYER_AVALANCHE = 6;

/** It fades out. */
export const isLeaving = (
  { prevMode, prevMix }: Readonly<Record<'prevMode' | 'prevMix', { readonly value: number }>>,
  layer: number,
): boolean => prevMix.value > 0 && prevMode.value === layer;

export const SNOW_MODES: Readonly<Record<SnowId, number>> = {
  snow: LAYER_SNOW,
  powder: LAYER_POWDER,
};
export const TERRAIN_MODES: Readonly<Record<CoverId, number>> = {
  slope: LAYER_SLOPE,
  aspect: LAYER_ASPECT,
  landcover: LAYER_LANDCOVER,
  avalanche: LAYER_AVALANCHE,
};

/** The background under it, `viewMode`: imagery behind a layer, imagery alone, the topographic map. */
export const VIEW_NORMAL = 0;
export const VIEW_PHOTO = 1;
export const VIEW_TOPO = 2;
