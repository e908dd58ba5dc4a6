import { CAM_FLAT_D0, CAM_FLAT_D1 } from '../../geo/view-ramps.ts';

/**
 * Metres to the look point. Nearer than `d0` the map is a landscape with imagery, seen from the side;
 * from `d1` on it lies flat under a camera that looks down.
 */
export const MAP = { d0: CAM_FLAT_D0, d1: CAM_FLAT_D1 } as const;
