// Lines and dots that the page lays on the ground keep their place by themselves.
import { windowSize } from '../../core/window-size.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { MapContext } from '../map-context.ts';

export type LinesInPlace = Pick<MapContext, 'makeDraped' | 'fitLines' | 'redrapeLines'>;

export function createLinesInPlace({
  env: { S },
  scene,
  renderer,
}: Pick<MapContext, 'scene' | 'renderer'> & {
  readonly env: Pick<MapContext['env'], 'S'>;
}): LinesInPlace {
  /** They are there for as long as the map. */
  const lines: Draped[] = [];
  const heightAt = (x: number, z: number) => S.ts?.finestHeightAt(x, z) ?? Number.NaN;

  return {
    makeDraped(options) {
      const line = new Draped(scene, options);
      lines.push(line);
      return line;
    },

    fitLines() {
      for (const line of lines) line.frame(...windowSize(), renderer.getPixelRatio(), S.exag);
    },

    redrapeLines() {
      for (const line of lines) {
        if (!line.has || !S.frame) continue;
        // Each range has metres of its own.
        if (line.frameRef === S.frame) line.redrape(heightAt);
        else line.place(S.frame, heightAt);
      }
    },
  };
}
