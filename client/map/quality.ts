// What the device can bear. Decided once, before anything is drawn; some of it changes later.

export interface Quality {
  /** Device pixels a CSS pixel. */
  pixelRatio: number;
  antialias: boolean;
  /** The network is slow: nothing is read ahead. */
  slowNet: boolean;
  /** "low" is a weak device. */
  readonly tier: string;
  /** A finger points: a phone or a tablet. */
  readonly coarse: boolean;
  /** It has no room for a whole range, nor the memory, whatever its window. */
  readonly phone: boolean;
  readonly ios: boolean;
  readonly iosTablet: boolean;
  /** Cells that one view may hold, near the ground and far out. */
  readonly maxTiles: number;
  readonly farTiles: number;
  /** Snow fields kept besides those in use. */
  readonly fieldCache: number;
  readonly anisotropy: number;
}

type Caps = Pick<Quality, 'antialias' | 'maxTiles' | 'farTiles' | 'fieldCache' | 'anisotropy'>;

/**
 * A resting camera lists up to 210 cells in a wide window and 110 on a phone; only a flight just below
 * the far view lists more. From there on a view may show its whole range, a few thousand cells. A snow
 * field takes 260 kB at 30 m.
 */
export const QUALITY_CAPS = {
  fine: { antialias: true, maxTiles: 400, farTiles: 6000, fieldCache: 600, anisotropy: 8 },
  coarse: { antialias: true, maxTiles: 220, farTiles: 6000, fieldCache: 240, anisotropy: 4 },
  low: { antialias: false, maxTiles: 160, farTiles: 6000, fieldCache: 120, anisotropy: 2 },
} as const satisfies Record<string, Caps>;
