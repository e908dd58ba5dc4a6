// Outlines the forecast's square under a point. The spot, and a field report after it, own the outline in
// turn.
import { cellOf, cellRect } from '../geo/frame.ts';
import { type ModelPixel, pixelAtWorld, pixelSquare } from '../geo/model-square.ts';
import type { WorldCorners } from '../geo/rectangles.ts';
import type { SpotHost } from './host.ts';

export interface ModelSquare extends ModelPixel {
  readonly cell: string;
  readonly rect: WorldCorners;
}

export interface SquareMarker {
  /** Null off the forecast. */
  squareAt(x: number, z: number): ModelSquare | null;
  /** `r`: metres of accuracy, 0 for neither ring nor pin. `dim` darkens the ground around the square. */
  setHighlight(
    square: WorldCorners | null,
    ring: { readonly x: number; readonly z: number; readonly r: number } | null,
    dim?: boolean,
  ): void;
  /** A field report owns the map. */
  reportingMap(): boolean;
}

export function createSquareMarker({
  S,
  map,
  neighbours,
}: Pick<SpotHost, 'S' | 'map' | 'neighbours'>): SquareMarker {
  /** The page's class holds a moment longer than the report itself. */
  const reportingMap = () =>
    neighbours.reportsCtl.isOpen() || document.body.classList.contains('reporting');

  return {
    reportingMap,

    squareAt(x, z) {
      const { ts } = S;
      const cell = ts && cellOf(...ts.frame.toGeo(x, z));
      if (!cell || !ts.release.has('coarse', cell)) return null;
      const rect = cellRect(ts.frame, cell);
      const pixel = pixelAtWorld(x, z, rect);
      return pixel && { cell, ...pixel, rect: pixelSquare(pixel.col, pixel.row, rect) };
    },

    setHighlight(square, ring, dim = reportingMap()) {
      map.view.setOverlay('pin', (ring?.r && S.frame?.toGeo(ring.x, ring.z)) || null);
      if (!S.ts) return;
      map.setHighlightUniforms(square, ring, dim);
      map.poke();
    },
  };
}
