// The numbers by which the ground shader knows what to draw.

/** The data layer, one at a time: `layerMode`, and `prevMode` while it fades out. */
export const LAYER_NONE = 0;
export const LAYER_SNOW = 1;
export const LAYER_POWDER = 2;
export const LAYER_SLOPE = 3;
export const LAYER_ASPECT = 4;
export const LAYER_LANDCOVER = 5;
export const LAYER_AVALANCHE = 6;

/** The background under it, `viewMode`: imagery behind a layer, imagery alone, the topographic map. */
export const VIEW_NORMAL = 0;
export const VIEW_PHOTO = 1;
export const VIEW_TOPO = 2;
