// Tours that the reader did not draw, as the tour view has them. Loaded when the first of them is opened.
import type { PlaceData } from '../../finder/places/place-data.ts';
import type { ShellContext } from '../shell-context.ts';
import { createDbTours, type DbTours } from './db-tours.ts';
import { createGraphTours, type GraphTours } from './graph-tours.ts';
import { createKeptTours, type KeptTours } from './kept-tours.ts';
import { createTourExtras } from './tour-extras.ts';
import type { TourStage } from './tour-stage.ts';

export interface OthersTours extends DbTours, GraphTours, KeptTours {}

export function createOthersTours(
  ctx: Pick<ShellContext, 'neighbours' | 'roots' | 'runtime'>,
  stage: TourStage,
): OthersTours {
  const extras = createTourExtras(ctx, stage.view.renderTourView);
  const root = ctx.roots.SITE;
  let data: PlaceData | null = null;
  const load = async () => {
    data = await ctx.neighbours.tourPlaces.data();
    return data;
  };
  const graphTours = createGraphTours(stage, {
    root,
    extras,
    needGraphRows: async (region) => (await load()).needGraphRows(region),
    tellLevel: async (...level) => (await load()).tellLevel(...level),
    estimateOf(region, day, id) {
      const record = data?.requireDay(region, day, stage.view.renderTourView)?.get(id);
      return record?.src === 'estimate' ? (record.l ?? null) : null;
    },
  });
  return {
    ...graphTours,
    ...createDbTours(root, stage, extras, graphTours),
    ...createKeptTours(stage),
  };
}
