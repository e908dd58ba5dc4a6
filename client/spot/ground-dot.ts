// A dot on the ground, as large on the screen near and far.
import type { LonLat } from '../geo/lon-lat.ts';
import type { SpotHost } from './host.ts';

const isLonLat = (data: unknown): data is LonLat =>
  Array.isArray(data) && data.length === 2 && data.every(Number.isFinite);

/** Over lines, and the circles on them. */
const ORDER = 14;

/** `id`: of the map's overlay that puts it somewhere. `px`: CSS pixels, with its dark rim. */
export function createGroundDot(
  { S, map }: Pick<SpotHost, 'S' | 'map'>,
  id: 'cursor' | 'pin',
  { color, px }: { readonly color: number; readonly px: number },
) {
  const drawn = map.makeDraped({
    color: 0xffffff,
    width: 1,
    dots: [color, color],
    dotSize: px,
    fog: { ts: () => S.ts, near: 1, far: 1.12 },
  });
  drawn.dots.renderOrder = ORDER;
  const heightAt = (x: number, z: number) => S.ts?.finestHeightAt(x, z) ?? Number.NaN;

  /** Null takes it off the map. */
  function put(at: LonLat | null): void {
    if (at && S.frame) {
      const [lon, lat] = at;
      drawn.setData([], [{ lon, lat }]);
      drawn.place(S.frame, heightAt);
    } else {
      drawn.clear();
    }
    map.poke();
  }
  map.registerOverlay(id, (data) => put(isLonLat(data) ? data : null));

  return { drawn, put };
}
