// The desktop's layers menu with its four flyouts.
import type { SnowLayer, TerrainCover } from '../core/map-layers.ts';
import type { Background } from '../map/ports/background.ts';

export interface LayerSelector {
  /** True when a flyout was open. `restore` gives its heading the focus back. */
  close(options?: { restore?: boolean; suppressHover?: boolean }): boolean;
  toggle(): void;
  /** Repaints the headings. `goodies` counts the map extras that are on. */
  sync(shown: {
    readonly snow: SnowLayer;
    readonly terrain: TerrainCover;
    readonly background: Background;
    readonly goodies: number;
  }): void;
}
