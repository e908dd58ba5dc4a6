type Point = readonly [x: number, y: number];

/**
 * By the crossings of a ray toward the east; the ring closes by itself. Asked several times a frame for
 * every tile: taking the points apart by pattern made it four times slower.
 */
export function isInRing(ring: readonly Point[], x: number, y: number): boolean {
  let inside = false;
  let from = ring[ring.length - 1];
  for (const to of ring) {
    if (from[1] > y !== to[1] > y) {
      const part = (y - to[1]) / (from[1] - to[1]);
      if (x < to[0] + part * (from[0] - to[0])) inside = !inside;
    }
    from = to;
  }
  return inside;
}
