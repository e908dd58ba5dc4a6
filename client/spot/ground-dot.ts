// A dot on the ground, as large on the screen near and far, and never cut by the slope that it stands on.
import type { LonLat } from '../geo/lon-lat.ts';
import { seenShare } from '../places/labels/sight.ts';
import type { SpotHost } from './host.ts';

const isLonLat = (data: unknown): data is LonLat =>
  Array.isArray(data) && data.length === 2 && data.every(Number.isFinite);

/** Over lines, and the circles on them. */
const ORDER = 14;
/** Or a dot behind a mountain would seem to stand on it. */
const HIDDEN_ALPHA = 0.45;

interface DotLook {
  readonly color: number;
  /** CSS pixels, with its dark rim. */
  readonly px: number;
  /** Whole wherever it stands, and pale behind a mountain. */
  readonly isOverAll?: boolean;
}

/** `id`: of the map's overlay that puts it somewhere. */
export function createGroundDot(
  { S, map }: Pick<SpotHost, 'S' | 'map'>,
  id: 'cursor' | 'pin',
  { color, px, isOverAll = false }: DotLook,
) {
  const drawn = map.makeDraped({
    color: 0xffffff,
    width: 1,
    dots: [color, color],
    dotSize: px,
    fog: { ts: () => S.ts, near: 1, far: 1.12 },
  });
  drawn.dots.renderOrder = ORDER;
  drawn.dotMat.depthTest = !isOverAll;
  if (isOverAll) {
    // Nothing can sink it, so that it stands right on its place.
    drawn.shared.liftBase.value = 0;
    drawn.shared.liftDist.value = 0;
  }
  const heightAt = (x: number, z: number) => S.ts?.finestHeightAt(x, z) ?? Number.NaN;
  const sightHeightAt = (x: number, z: number) => S.ts?.sightHeightAt(x, z) ?? Number.NaN;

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

  return {
    put,
    /** The ground under it has changed. */
    redrape(): void {
      if (drawn.redrape(heightAt)) map.poke();
    },
    /** Before every drawn frame; the size in CSS pixels. */
    frame(...[width, height, pixelRatio, exag]: Parameters<typeof drawn.frame>): void {
      drawn.frame(width, height, pixelRatio, exag);
      const [mark] = drawn.marks;
      if (!isOverAll || !mark) return;
      const { x, z, h } = mark;
      const { share } = seenShare(map.camera.position, x, h * exag, z, exag, sightHeightAt);
      drawn.dotMat.uniforms.alpha.value = HIDDEN_ALPHA + (1 - HIDDEN_ALPHA) * share;
    },
  };
}
