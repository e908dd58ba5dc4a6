// One recorded track on the map: the running one as it grows, or a kept one.
import type { Frame } from '../../geo/frame.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { Draped, DrapedOptions } from '../../ground/draped/draped.ts';
import type { TrackPoint } from '../../tour/recorded/track-gpx.ts';

/** Unlike any piste, and bright on snow depths too. */
const LIME = 0xc8f031;
const ROSE = 0xf43f5e;

export interface TrackLineHost {
  makeDraped(options: DrapedOptions): Draped;
  frame(): Frame | null | undefined;
  ts(): CellStore | null | undefined;
  /** Asks for one new picture. */
  poke(): void;
}

export interface TrackLine {
  draw(points: readonly TrackPoint[]): void;
  /** There is new ground, or another range. */
  redrape(): void;
  /** Before every drawn frame; the size in CSS pixels. */
  frame(widthPx: number, heightPx: number, pixelRatio: number, exaggeration: number): void;
}

export function createTrackLine(host: TrackLineHost): TrackLine {
  let line: Draped | undefined;
  /** Until there is ground to draw them on. */
  let due: readonly TrackPoint[] | null = null;
  const heightAt = (x: number, z: number) => host.ts()?.finestHeightAt(x, z) ?? Number.NaN;

  const track: TrackLine = {
    draw(points) {
      const frame = host.frame();
      due = frame ? null : points;
      if (!frame) return;
      line ??= host.makeDraped({
        color: LIME,
        width: 3.6,
        dots: [LIME, ROSE],
        fog: { ts: host.ts, near: 1, far: 1.12 },
      });
      const [first, last] = [points[0], points.at(-1)];
      if (first && last) {
        const poly = { lon: points.map(({ lon }) => lon), lat: points.map(({ lat }) => lat) };
        line.setData(
          [poly],
          [
            { ...first, kind: 0 },
            { ...last, kind: 1 },
          ],
        );
        line.place(frame, heightAt);
      } else line.clear();
      host.poke();
    },

    redrape() {
      if (due) track.draw(due);
      const frame = host.frame();
      if (!line?.has || !frame) return;
      // Each range has metres of its own.
      if (line.frameRef !== frame) line.place(frame, heightAt);
      else if (!line.redrape(heightAt)) return;
      host.poke();
    },

    frame: (...view) => line?.frame(...view),
  };
  return track;
}
