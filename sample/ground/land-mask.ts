// Where there is land, from public outlines, at a tenth of a degree: enough for the far ground.
import land from 'world-atlas/land-50m.json' with { type: 'json' };

const PER_DEGREE = 10;
const COLS = 360 * PER_DEGREE;
const ROWS = 180 * PER_DEGREE;

/** Rings of [lon, lat]; the file stores shared lines once, as steps on a grid. */
function readRings(): [number, number][][] {
  const { scale, translate } = land.transform;
  const arcs = land.arcs.map((arc) => {
    let [x, y] = [0, 0];
    return arc.map(([dx, dy]): [number, number] => {
      x += dx;
      y += dy;
      return [x * scale[0] + translate[0], y * scale[1] + translate[1]];
    });
  });
  const line = (index: number) => (index < 0 ? arcs[~index].toReversed() : arcs[index]);
  return land.objects.land.geometries.flatMap((geometry) =>
    geometry.arcs.flatMap((polygon) => polygon.map((ring) => ring.flatMap(line))),
  );
}

/** Fills between the outlines, row by row: an odd number of crossings west of a place means land. */
export function createLandMask(): (lon: number, lat: number) => boolean {
  const mask = new Uint8Array(COLS * ROWS);
  for (const ring of readRings()) {
    for (let i = 0; i < ring.length; i++) {
      const [lonA, latA] = ring[i];
      const [lonB, latB] = ring[(i + 1) % ring.length];
      const top = Math.ceil((90 - Math.max(latA, latB)) * PER_DEGREE - 0.5);
      const bottom = Math.ceil((90 - Math.min(latA, latB)) * PER_DEGREE - 0.5);
      for (let row = Math.max(0, top); row < Math.min(ROWS, bottom); row++) {
        const lat = 90 - (row + 0.5) / PER_DEGREE;
        const lon = lonA + ((lat - latA) / (latB - latA)) * (lonB - lonA);
        const col = Math.max(0, Math.ceil((lon + 180) * PER_DEGREE - 0.5));
        if (col < COLS) mask[row * COLS + col] ^= 1;
      }
    }
  }
  for (let row = 0; row < ROWS; row++) {
    for (let at = row * COLS + 1; at < (row + 1) * COLS; at++) mask[at] ^= mask[at - 1];
  }
  return (lon, lat) => {
    const col = Math.min(COLS - 1, Math.max(0, Math.floor((lon + 180) * PER_DEGREE)));
    const row = Math.min(ROWS - 1, Math.max(0, Math.floor((90 - lat) * PER_DEGREE)));
    return mask[row * COLS + col] === 1;
  };
}
