// What the page draws over a finished frame of the map. Nothing here asks for more frames, but for the
// compass while its needle swings.
import { windowSize } from '../../core/window-size.ts';
import type { MapCamera } from '../../map/map-handle.ts';
import type { BorderLayer, RangePainter } from '../../map/ports/name-layers.ts';
import type { ShellContext } from '../shell-context.ts';
import type { Scale } from './scale.ts';

export interface AfterRenderParts {
  readonly scale: Pick<Scale, 'update'>;
  readonly compass: Parameters<MapCamera['updateCompass']>[0];
  readonly rangePaint: Pick<RangePainter, 'draw'>;
  readonly map2d: BorderLayer;
  /** The dot where the reader is. */
  paintMe(now: number): void;
}

export function createAfterRender(
  ctx: ShellContext,
  { scale, compass, rangePaint, map2d, paintMe }: AfterRenderParts,
): ShellContext['env']['afterRender'] {
  const { body } = document;

  return (now, labelsOnly = false) => {
    const { env, map, neighbours } = ctx;
    const [w, h] = windowSize();
    const d = map.viewDistance();
    const isFlat = labelsOnly ? body.matches('.map2d') : scale.update(d);
    const { labels } = env;
    labels.update(w, h, ctx.S.exag);
    if (!labelsOnly) body.classList.toggle('map2d', isFlat);
    // They also take the room that a panel has left.
    neighbours.mapOv.update(w, h);
    const isOnWinterMap = isFlat && body.matches('.winterbg');
    // And the signs that stand over the names.
    rangePaint.draw(labels.curves, w, h, isOnWinterMap, labels);
    neighbours.topo.draw(w, h, ctx.S.exag);
    if (labelsOnly) return;
    env.regionPlaces.update();
    paintMe(now);
    if (map.updateCompass(compass, now)) map.poke();
    neighbours.reportsCtl.onFrame();
    map2d.draw(w, h, isFlat, d);
  };
}
