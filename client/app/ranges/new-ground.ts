// Tells all that lies on the map when its range has been built, and when the drawn ground or the snow on
// it has changed.
import type { MapEnv } from '../../map/env.ts';
import type { ShellContext } from '../shell-context.ts';

export function createNewGround(
  ctx: Pick<ShellContext, 'S' | 'env' | 'map' | 'neighbours' | 'news'>,
): Pick<MapEnv, 'regionBuilt' | 'redrapeOverlays'> {
  const { S, news } = ctx;
  let laidOn: object | null = null;
  let laidRevision = -1;
  let seenSnow = '';

  // A new range starts without any look at all.
  news.range.on('look', () => {
    ctx.map.applyLayerUniforms();
    ctx.env.updateLegend();
  });
  // Its place is told in metres of the range that has gone.
  news.range.on('spot', () => ctx.neighbours.spot.closeReadout());
  news.range.on('ranking', () => ctx.neighbours.ranking.resetDumps());
  news.range.on('overlays', () => ctx.neighbours.mapOv.relocate());
  news.range.on('tourEditor', () => ctx.neighbours.tourEd.relocate());

  news.ground.on('stations', ({ hasMoved }) => {
    if (hasMoved) ctx.neighbours.stations.refreshStationHeights();
  });
  news.ground.on('overlays', ({ hasMoved }) => {
    if (hasMoved) ctx.neighbours.mapOv.redrape();
  });
  news.ground.on('spot', () => ctx.neighbours.spot.refreshReadout());
  news.ground.on('tourEditor', ({ hasMoved }) => ctx.neighbours.tourEd.redrape(hasMoved));

  /** What goes wrong with them keeps nothing else off the new ground. */
  function refreshNumbers(): void {
    try {
      ctx.neighbours.topo.refresh();
    } catch (error) {
      console.error('The numbers on the contour lines were not chosen anew', error);
    }
  }

  return {
    regionBuilt() {
      if (S.region) news.range.tell(S.region);
    },

    redrapeOverlays() {
      ctx.env.updateLegend(); // a plan may have found that a change has no day to start from
      refreshNumbers();
      const revision = S.merc?.surfaceRevision ?? 0;
      const snow = `${S.dateGen}/${S.ts?.fieldsRev ?? 0}`;
      const hasMoved = S.ts !== laidOn || revision !== laidRevision;
      if (!hasMoved && snow === seenSnow) return;
      laidOn = S.ts;
      laidRevision = revision;
      seenSnow = snow;
      news.ground.tell({ hasMoved });
    },
  };
}
