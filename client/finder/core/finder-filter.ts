// What the finder asks of a tour. Each member may be missing: then it hides nothing.
import type { TourId } from './finder-tour.ts';

/** By octant from north clockwise: 0 off, 1 fine, 2 ideal. */
export type AspectStates = readonly (0 | 1 | 2)[];

export type PlaceKind = 'area' | 'start' | 'hut' | 'dest';

export interface FinderPlace {
  readonly kind: PlaceKind;
  readonly id: TourId;
  readonly name: string;
}

export type ShapeChoice = 'out_back' | 'traverse' | 'loop';
export type ContentNeed = 'text' | 'photos' | 'reports' | 'recent';

export interface Surroundings {
  readonly lon: number;
  readonly lat: number;
  readonly km: number;
}

export interface FinderFilter {
  readonly text?: string;
  /** Also those that take several days. */
  readonly traverses?: boolean;
  /** Starts around there. */
  readonly near?: Surroundings | null;
  /** Starts or has its top around there. */
  readonly seen?: Surroundings | null;
  readonly place?: FinderPlace | null;
  /** Metres of climb. */
  readonly vert?: readonly [lo: number, hi: number];
  /** At least the share `min` of the skiing between two heights in metres. */
  readonly band?: { readonly lo: number; readonly hi: number; readonly min: number } | null;
  readonly rose?: { readonly states: AspectStates; readonly min: number } | null;
  readonly grade?: readonly [lo: number, hi: number];
  /** Hours. */
  readonly effort?: readonly [lo: number, hi: number];
  /** Kilometres of road and flat at most; 0 for any. */
  readonly noFlat?: number;
  readonly noBoot?: boolean;
  /** Degrees at most; 0 for any. */
  readonly smax?: number;
  readonly shape?: ReadonlySet<ShapeChoice>;
  readonly access?: '' | 'lift' | 'nolift';
  readonly content?: ReadonlySet<ContentNeed>;
  readonly classic?: '' | 'classic' | 'quiet';
  readonly avy?: 'pass' | 'warn' | 'all';
  /** Centimetres at least, as they are told of a tour; 0 for any. */
  readonly newSnow?: number;
  /** Metres that the skis are carried at most. */
  readonly carryMax?: number | null;
}
