// A line's profile on the map: the dot where its pointer is, and the camera's walk along the line.
import type { LonLat } from '../geo/lon-lat.ts';
import type { SpotHost } from './host.ts';

const isLonLat = (data: unknown): data is LonLat =>
  Array.isArray(data) && data.length === 2 && data.every(Number.isFinite);

export function createLineCursor({ S, map }: Pick<SpotHost, 'S' | 'map'>) {
  const lineDot = map.makeDraped({
    color: 0xffffff,
    width: 1,
    dots: [0xfde047, 0xfde047],
    dotSize: 17,
    fog: { ts: () => S.ts, near: 1, far: 1.12 },
  });
  // Over the lines that it moves along, and the circles on them.
  lineDot.dots.renderOrder = 14;
  const heightAt = (x: number, z: number) => S.ts?.finestHeightAt(x, z) ?? Number.NaN;

  /** Null takes it off the map. */
  function lineCursor(at: LonLat | null): void {
    if (at && S.frame) {
      const [lon, lat] = at;
      lineDot.setData([], [{ lon, lat }]);
      lineDot.place(S.frame, heightAt);
    } else {
      lineDot.clear();
    }
    map.poke();
  }

  map.registerOverlay('cursor', (data) => lineCursor(isLonLat(data) ? data : null));

  return {
    lineCursor,

    /** Brings the place into the middle of the view, which keeps its distance and direction. */
    followPoint(lon: number, lat: number): void {
      if (!S.frame) return;
      const [x, z] = S.frame.toWorld(lon, lat);
      map.moveTargetTo(x, heightAt(x, z) * S.exag, z);
    },

    /** The ground under the dot has changed. */
    redrapeCursor(): void {
      if (lineDot.redrape(heightAt)) map.poke();
    },

    /** Before every drawn frame; the size in CSS pixels. */
    frameCursor: lineDot.frame.bind(lineDot),
  };
}

export type LineCursor = ReturnType<typeof createLineCursor>;
