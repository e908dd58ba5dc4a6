// How much a scene may draw and keep.
import type { Camera } from 'three';
import type { MercView, WantedCut } from './cut/cut.ts';
import type { CoverageQuestions } from './release/coverage.ts';
import type { PictureRequest } from './requests.ts';

export interface MercCaps {
  /** Nodes of a view. */
  readonly maxNodes: number;
  /**
   * Entries kept: heights, pictures, and each kind of data texture. Of snow, room for so many on near nodes
   * (`FIELD_BYTES` each).
   */
  readonly h: number;
  readonly p: number;
  readonly f: number;
  /** CSS pixels that a height sample may take; 0 reads the finest heights everywhere. */
  readonly hBudget?: number;
}

/** For a still picture at the finest detail. What is not given stays as it was. */
export interface MercShotOptions {
  readonly maxNodes?: number;
  readonly hBudget?: number;
  /** `h`, `p` and `f` of the caps. */
  readonly heightsCap?: number;
  readonly picturesCap?: number;
  readonly fieldsCap?: number;
  /** In place of the scene's own choice. */
  selectNodes?(view: MercView, coverage: CoverageQuestions, options: ShotSelection): WantedCut;
  /** The order in which pictures are asked for. */
  sortPics?(candidates: PictureRequest[], camera: Camera): PictureRequest[];
  /** For whoever takes the picture; the scene does not read it. */
  readonly textureBudgetBytes?: number;
}

export interface ShotSelection {
  readonly maxZ: number;
  readonly rootZ: number;
  readonly maxNodes: number;
  readonly camera: Camera;
  readonly merc: {
    /** Pictures are drawn. */
    readonly imgOn: boolean;
    /** Id of the source under a tile's picture. */
    _baseProviderFor(z: number, x: number, y: number): string;
  };
}
