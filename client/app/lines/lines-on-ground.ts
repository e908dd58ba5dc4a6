// What is drawn as lines and dots on the ground hears of new ranges, and takes on the window's size and the relief of
// each frame.
import { windowSize } from '../../core/window-size.ts';
import type { MapEnv } from '../../map/env.ts';
import type { OverlayManager } from '../../map/ports/extras.ts';
import type { LineCursor } from '../../spot/line-cursor.ts';
import type { ShellContext } from '../shell-context.ts';

export function createLinesOnGround(
  { S, map, neighbours, news }: Pick<ShellContext, 'S' | 'map' | 'neighbours' | 'news'>,
  { lineCursor, framePin }: LineCursor,
  others: readonly OverlayManager['frame'][],
): Pick<MapEnv, 'linesFrame'> {
  news.range.on('lineDot', () => lineCursor(null));

  return {
    linesFrame() {
      const size = windowSize();
      const view = [...size, map.pixelRatio(), S.exag] as const;
      framePin(...size);
      for (const frame of others) frame(...view);
      neighbours.mapOv.frame(...view);
      neighbours.skiAreas.frame(...view);
      neighbours.tourEd.frame(...view);
    },
  };
}
