// What the page draws over a finished frame of the map. Nothing here asks for more frames, but for the
// compass while its needle swings.
import type { MapCamera } from '../../map/map-handle.ts';
import type { ShellContext } from '../shell-context.ts';
import type { Scale } from './scale.ts';

export interface AfterRenderParts {
  readonly scale: Pick<Scale, 'update'>;
  readonly compass: Parameters<MapCamera['updateCompass']>[0];
  /** The dot where the reader is. */
  paintMe(now: number): void;
}

export function createAfterRender(
  ctx: ShellContext,
  { scale, compass, paintMe }: AfterRenderParts,
): ShellContext['env']['afterRender'] {
  const { body } = document;

  function hudUpdate(now: number): void {
    const { map, neighbours } = ctx;
    paintMe(now);
    if (map.updateCompass(compass, now)) map.poke();
    neighbours.reportsCtl.onFrame();
    const d = map.viewDistance();
    const isFlat = scale.update(d);
    body.classList.toggle('map2d', isFlat);
    neighbours.map2d.draw(innerWidth, innerHeight, isFlat, d);
  }

  return (now, labelsOnly = false) => {
    const { env, neighbours } = ctx;
    const [w, h] = [innerWidth, innerHeight];
    const { labels } = env;
    labels.update(w, h, ctx.S.exag);
    if (!labelsOnly) {
      neighbours.mapOv.update(w, h);
      env.regionPlaces.update();
      hudUpdate(now);
    }
    // Text on a canvas brings the page's styles up to date, so it comes after all that writes them.
    const isOnWinterMap = body.matches('.winterbg.map2d');
    neighbours.rangePaint.draw(labels.curves, w, h, isOnWinterMap);
    env.topo.draw(w, h, ctx.S.exag);
  };
}
