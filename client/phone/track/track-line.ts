// One recorded track on the map: the running one as it grows, or a kept one.
import type { Frame } from '../../geo/frame.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { Draped, DrapedOptions } from '../../ground/draped/draped.ts';
import type { DrapedMark } from '../../ground/draped-line.ts';
import { GAP_M } from '../../route/document/path.ts';
import { segments, type TrackPoint } from '../../tour/recorded/track-gpx.ts';

/** Unlike any piste, and bright on snow depths too. */
const LIME = 0xc8f031;
const ROSE = 0xf43f5e;
/** Over the line of a tour, which would hide the track of whoever follows it; its dots stay on top. */
const ORDER = { outline: 10.1, core: 10.2, dots: 10.3 };

export interface TrackLineHost {
  makeDraped(options: DrapedOptions): Draped;
  frame(): Frame | null | undefined;
  ts(): CellStore | null | undefined;
  /** Asks for one new picture. */
  poke(): void;
}

/** In place of the one before; without points there is none. */
export type DrawTrack = (points: readonly TrackPoint[]) => void;

export function createTrackLine(host: TrackLineHost): DrawTrack {
  let line: Draped | undefined;
  function makeLine(): Draped {
    const made = host.makeDraped({
      color: LIME,
      width: 3.6,
      partial: true,
      dots: [LIME, ROSE],
      fog: { ts: host.ts, near: 1, far: 1.12 },
    });
    for (const part of ['outline', 'core', 'dots'] as const) made[part].renderOrder = ORDER[part];
    return made;
  }
  const heightAt = (x: number, z: number) => host.ts()?.finestHeightAt(x, z) ?? Number.NaN;

  return (points) => {
    const last = points.at(-1);
    if (last) {
      line ??= makeLine();
      // Nobody knows the way between two parts: a line there would lead over whatever lies between.
      const parts = segments(points, GAP_M);
      const ways = parts
        .filter(({ length }) => length > 1)
        .map((part) => ({
          lon: part.map(({ lon }) => lon),
          lat: part.map(({ lat }) => lat),
        }));
      // Of a part that is a single point, only its dot shows.
      const starts = parts.map(([start]): DrapedMark => ({ ...start!, kind: 0 }));
      line.setData(ways, [...starts, { ...last, kind: 1 }]);
      // Before the first ground, the map places it with that.
      const frame = host.frame();
      if (frame) line.place(frame, heightAt);
    } else line?.clear();
    host.poke();
  };
}
