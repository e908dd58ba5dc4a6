// Joins the rasters of small tiles into that of one large one, for ground that is seen from afar.

/** Samples on a side of a small tile's raster, less one: neighbours share their edge. */
const SIDE = 128;

export interface AssembledRaster {
  readonly ter: Uint8Array<ArrayBuffer>;
  /** False when there was none to join. */
  readonly any: boolean;
}

/** `tiles` are m x m, by rows from the north-west, without fine blocks. */
export function assembleTerrainTiles(
  tiles: readonly (Uint8Array | null)[],
  m: number,
  outSize: number,
): AssembledRaster {
  const ter = new Uint8Array(outSize * outSize * 2);
  const any = tiles.some(Boolean);
  const step = Math.max(1, (SIDE * m) / (outSize - 1));
  if (any && step === 1) copyWhole(tiles, m, ter, outSize);
  else if (any) reduce(tiles, m, ter, outSize, step);
  return { ter, any };
}

function copyWhole(
  tiles: readonly (Uint8Array | null)[],
  m: number,
  ter: Uint8Array,
  outSize: number,
): void {
  const rowBytes = (SIDE + 1) * 2;
  tiles.forEach((tile, i) => {
    if (!tile) return;
    const x = SIDE * (i % m);
    const y = SIDE * Math.floor(i / m);
    for (let row = 0; row <= SIDE; row++) {
      const from = tile.subarray(row * rowBytes, (row + 1) * rowBytes);
      ter.set(from, ((y + row) * outSize + x) * 2);
    }
  });
}

/** Keeps the steepest of each four samples; a wall counts only where nothing else does. */
function reduce(
  tiles: readonly (Uint8Array | null)[],
  m: number,
  ter: Uint8Array,
  outSize: number,
  step: number,
): void {
  const last = SIDE * m;
  for (let oy = 0, to = 0; oy < outSize; oy++) {
    for (let ox = 0; ox < outSize; ox++, to += 2) {
      let steepest = 0;
      let isWall = false;
      let mask = 0;
      for (let y = oy * step; y <= Math.min(last, oy * step + 1); y++) {
        for (let x = ox * step; x <= Math.min(last, ox * step + 1); x++) {
          const dx = Math.min(m - 1, Math.floor(x / SIDE));
          const dy = Math.min(m - 1, Math.floor(y / SIDE));
          const tile = tiles[dy * m + dx];
          if (!tile) continue;
          const at = ((y - SIDE * dy) * (SIDE + 1) + x - SIDE * dx) * 2;
          if (tile[at] === 255) isWall = true;
          else if (tile[at] > steepest) steepest = tile[at];
          mask |= tile[at + 1];
        }
      }
      ter[to] = steepest || (isWall ? 255 : 0);
      ter[to + 1] = mask;
    }
  }
}
