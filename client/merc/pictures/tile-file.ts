// Where a source keeps the picture of a tile. One that serves no such fine level has it as a part of a
// coarser file.
import type { GeoBox } from '../../geo/rectangles.ts';

/** What reading a source takes. */
export interface PictureSource {
  readonly id: string;
  readonly url: string;
  readonly addressing?: 'quadkey' | 'zyx';
  readonly minZoom?: number;
  readonly maxZoom?: number;
  readonly bbox?: GeoBox | null;
}

export interface TileFile {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Tiles a side that share the file, and which of them this is, from the north-west. */
  readonly parts: number;
  readonly column: number;
  readonly row: number;
}

export function tileFile(z: number, x: number, y: number, maxZoom: number): TileFile {
  const level = Math.min(z, maxZoom);
  const up = z - level;
  const [fileX, fileY, parts] = [x >> up, y >> up, 2 ** up];
  return {
    z: level,
    x: fileX,
    y: fileY,
    parts,
    column: x - fileX * parts,
    row: y - fileY * parts,
  };
}

/** A digit a level, from the coarsest: 1 for the eastern half, 2 for the southern. */
function quadkey(z: number, x: number, y: number): string {
  let text = '';
  for (let bit = z - 1; bit >= 0; bit--) text += ((x >> bit) & 1) + 2 * ((y >> bit) & 1);
  return text;
}

export function tileUrl(
  { url, addressing }: PictureSource,
  z: number,
  x: number,
  y: number,
): string {
  return url
    .replace('{z}', `${z}`)
    .replace('{x}', `${x}`)
    .replace('{y}', `${y}`)
    .replace('{q}', addressing === 'quadkey' ? quadkey(z, x, y) : '');
}
