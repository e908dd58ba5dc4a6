// What whoever has a line on the map hands the profile strip.
import type { Period } from '../../bulletins/selected-state.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { SharedInstant } from '../../neighbours/shared-instant.ts';
import type { Mode } from '../../route/document/types.ts';
import type { DangerKnown } from '../danger/danger-known.ts';

type Channel = ArrayLike<number>;

/** Mobile coverage at a place, in words. */
export interface CoverReading {
  /** Nobody claims any. */
  readonly none: boolean;
  /** Nothing is known there. */
  readonly nodata: boolean;
  readonly text: string;
}

export interface VariantChoice {
  readonly id: string;
  readonly letter: string;
  readonly text: string;
  /** When to take it, in its author's words. */
  readonly condition?: string;
  readonly colour: string;
  readonly on: boolean;
}

export interface StripOptions {
  /** In the day bar's place instead of above it. */
  readonly solo?: boolean;
  /** In the tour editor's own place. */
  readonly dock?: boolean;
  /** The line is drawn in the colours of its sections. */
  readonly modes?: boolean;
  /** Said while there is no line. */
  empty?(): string;
  onHover?(at: LonLat | null): void;
  /** A click: take the map there. */
  onGo?(at: LonLat): void;
  /** While the line is walked; without it there is no play button. */
  onFollow?(at: LonLat): void;
  /** A depth of metres in the reader's unit. */
  fmtSnow?(metres: number): string;
  /** Days over which snow is compared. */
  since?(): number;
  /** Still being read for the line. */
  pending?(what: 'snow' | 'land'): boolean;
  /** The half of the day that the line's avalanche danger is of; none where both are alike. */
  half?(): Period | null | undefined;
  /** The avalanche danger is another one later in the day, or its bulletin is still to be read. */
  mayDangerRise?(): boolean;
  /** A forecast along the line is on show, or no longer. */
  temp?(on: boolean): void;
  readonly time?: SharedInstant;
  /** Undefined while it is being read, null where nothing is published. */
  cover?(lon: number, lat: number): CoverReading | null | undefined;
  variants?(): readonly VariantChoice[];
  onVariant?(id: string): void;
  /** The strip needs another height. */
  onLayout?(): void;
}

export interface NamedStop {
  readonly kind: 'bus' | 'train';
  readonly name: string;
}

/** Of each sample; thirds of one stand for the classes. */
export interface SectionDanger {
  readonly on: Channel;
  /** Of release areas above, and metres to them. */
  readonly under: Channel;
  readonly underDist: Channel;
  /** Metres of cliff below. */
  readonly below: Channel;
  /** Steepest ground within 40 m, degrees; below 0 on rock walls. */
  readonly msa: Channel;
}

/** One stretch of the line, in order of travel. NaN: unknown. */
export interface ProfileSection {
  /** Metres from its start. */
  readonly s: Channel;
  readonly lon: Channel;
  readonly lat: Channel;
  readonly h: Channel;
  /** Degrees. */
  readonly slope: Channel;
  /** Metres of snow, and how much of it has come since. */
  readonly depth: Channel;
  readonly powder: Channel;
  readonly aspect?: Channel;
  readonly lc?: Channel;
  readonly avy?: SectionDanger | undefined;
  /** Not there for a line whose danger nobody reads. */
  readonly danger?: DangerKnown | undefined;
  /** Finer ground than it is told of is still to come, or could not be read. */
  readonly isRough?: boolean;
  /** Its danger was searched on heights that are far apart: there may be more. */
  readonly isRoughlySearched?: boolean;
  /** The day's danger is an estimate. */
  readonly avyEstimated?: boolean;
  /** Only the ground's slope parts it from the one before. */
  readonly isCut?: boolean;
  /** Travelled out and back. */
  readonly back?: boolean;
  readonly mode?: Mode;
  readonly color?: string;
  /** How one travels, and the lift, piste or road. */
  readonly label?: string;
  readonly name?: string;
  /** Not 0 where the track winds. */
  readonly sw?: Channel;
  /** Names of what it ends on. */
  readonly summit?: string;
  readonly hut?: string;
  readonly stop?: NamedStop | null;
  /** Where the line starts. */
  readonly stopFrom?: NamedStop | null;
  /** The line starts with it, at the top of a lift. */
  readonly isFromLift?: boolean;
  /** Seconds after the start, and how long it takes. */
  readonly at?: number;
  readonly seconds?: number;
  readonly descent?: boolean;
}

export interface StripMark {
  /** Metres along the line. */
  readonly s: number;
  readonly text: string;
}
