// All stages of the sample world, in the order in which they are written.
import type { Stage } from './stage.ts';
import { heightGrids } from './terrain/grids.ts';
import { heightTiles } from './terrain/pyramid.ts';

export const STAGES = [heightTiles, heightGrids] as unknown as readonly Stage<unknown, unknown>[];
