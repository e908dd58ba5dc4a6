// Tours that the reader did not draw, as the tour view has them. Loaded when the first of them is opened.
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
  // Called inside the two functions below and not once up front, so data() is first asked for when
  // a graph tour needs its rows or tells its level.
  const load = () => ctx.neighbours.tourPlaces.data();
  const graphTours = createGraphTours(stage, {
    root,
    extras,
    needGraphRows: async (region) => (await load()).needGraphRows(region),
    tellLevel: async (...level) => (await load()).tellLevel(...level),
  });
  // The graph tours are made before this object because createDbTours takes them as an argument. A
  // later spread replaces an earlier method of the same name, so the three must keep their names
  // apart.
  return {
    ...graphTours,
    ...createDbTours(root, stage, extras, graphTours),
    ...createKeptTours(stage),
  };
}
