// The engine that keeps names standing on the map.
import type { PerspectiveCamera } from 'three';
import type { BendParams } from '../../geo/globe-bend.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { ScreenBox } from './glass.ts';
import type { PlaceRow } from './places.ts';

/** What the chosen ski pass says of a ski area, a lift or a run. */
export interface PassVerdict {
  readonly access: string;
  readonly text: string;
  readonly note?: string;
  /** What to be careful about, and which list says so. */
  readonly caution?: string;
  readonly source?: string;
}

/** What whoever adds a name may say of it. Lengths are metres, but for `curvePx`. */
interface LabelTraits {
  kind?: string;
  place?: PlaceRow;
  pass?: PassVerdict | null;
  /** Something else draws the place; or all of its kind are switched off. */
  off?: boolean;
  kindOff?: boolean;
  hoverable?: boolean;
  /** In the tilted view: its score in place of `prio`, and its size beside others. */
  prio3?: number;
  size0?: number;
  /** Tier among the names chosen by hand for the far map, 0 for none; absent where no choice was made. */
  cur?: number;
  /** For the far map alone. */
  curOnly?: boolean;
  /** Names a group of ranges from afar, or a range on the globe. */
  ovr?: boolean;
  globe?: boolean;
  /** The name is lettered along this line of the range's frame, `axisY` above the sea. */
  axis?: readonly (readonly [x: number, z: number])[];
  axisLen?: number;
  axisY?: number;
  text?: string;
  curvePx?: number;
  /** Widths of the letters; null where axis or text are new. */
  adv?: ArrayLike<number> | null;
}

/** A name on the map. Whoever adds it may keep more on it. */
export interface LabelItem extends LabelTraits {
  /** Metres of the range's frame. */
  x: number;
  z: number;
  /** Where it was last placed, as high as the ground is drawn. */
  readonly y: number;
  /** The more important of two names gets the room. */
  prio?: number;
  /** Made when the label first comes into view; stands on the page once the view rests. */
  readonly node: HTMLElement | null;
  readonly shown: boolean;
  /** Shown wherever its place is in view, before all others; from its next `restyle` on. */
  force: boolean;
}

/** A letter of a name on a curve: its middle in CSS pixels, and its turn in radians, clockwise. */
export interface CurveGlyph {
  /** Its place in the text, counted in characters. */
  readonly i: number;
  readonly x: number;
  readonly y: number;
  readonly a: number;
}

/** A name set along a curve. */
export interface CurveName {
  readonly text: string;
  readonly px: number;
  readonly alpha: number;
  readonly cv: { readonly glyphs: readonly CurveGlyph[] };
}

/** A name that stands upright, as it was last placed. Lengths are CSS pixels of the window. */
export interface DrawnName {
  /** With its height above the sea, if it tells that. Null for a label that is an element to be seen. */
  readonly words: { readonly name: string; readonly height: string } | null;
  readonly cls: string;
  /** At scale 1. */
  readonly w: number;
  readonly h: number;
  /** Its upper left corner. */
  readonly bx0: number;
  readonly by0: number;
  readonly scl: number;
  readonly alpha: number;
}

/** What the map writes into the engine before each update. */
export interface LabelView {
  moving: boolean;
  curve: BendParams | null;
  fog: Pick<SharedUniforms, 'fogNear' | 'fogFar'> | null;
  /** How flat the map lies, 0 to 1. */
  flat: number;
  /** Metres from the camera to the look point. */
  viewD: number;
  /** The whole range is drawn in place of its ground. */
  overview: boolean;
}

export interface LabelEngine extends LabelView {
  /** CSS pixels kept free at the window's top and bottom. */
  insetTop: number;
  insetBottom: number;
  avoid: readonly ScreenBox[] | null;
  avoidGlass: (() => readonly ScreenBox[] | null) | null;
  /** What stands on the map and is more than a name. */
  signs: readonly ScreenBox[];
  /** Of the spot that somebody picked: neither names nor signs cover it. */
  pin: ScreenBox | null;
  /** How many labels of a kind are drawn at most in a window of w x h CSS pixels. */
  kindCap: Record<string, number | ((w: number, h: number) => number)>;
  /** Names have been chosen by hand for the far map. From `curFrom` metres on only they are left. */
  curated: boolean;
  curFrom: number;
  /** Beyond it the second tier of them hides. */
  curT2: number;
  /** Widths of a text's letters. */
  measure: ((text: string, px: number) => ArrayLike<number>) | null;
  /** Asks for one more pass of labels alone. */
  poke: (() => void) | null;
  readonly heightAt: HeightFunction;
  /** Cheap heights for the line of sight. */
  sightHeightAt: HeightFunction | null;

  readonly items: readonly LabelItem[];
  /** Of the last update: the boxes taken, four numbers each, and the names to be drawn. */
  readonly placed: readonly number[];
  readonly curves: readonly CurveName[];
  readonly drawn: readonly DrawnName[];
  /** How long the flagstalks under peaks are, in CSS pixels. */
  readonly stalkPx: number;
  /** Under the pointer. */
  readonly hov: DrawnName | null;

  /** Label and reach in metres; `lift` is metres above the ground, and a higher `prio` wins. */
  add(
    x: number,
    z: number,
    html: string,
    cls?: string,
    maxDist?: number,
    lift?: number,
    prio?: number,
  ): LabelItem;
  remove(item: LabelItem): void;
  clear(): void;
  restyle(item: LabelItem, cls: string): void;
  setHover(item: LabelItem | null): void;
  hitTest(x: number, y: number, pad?: number): LabelItem | null;
  /** How well a point is seen past the ground, 0 to 1; `y` is exaggerated. */
  sightTo(x: number, y: number, z: number, exag: number): number;
  /** Places everything anew in a window of w x h CSS pixels, for the next update to show. */
  place(w: number, h: number, exag?: number): void;
  /** Shows what is placed, or places it first where nobody has. */
  update(w: number, h: number, exag?: number): void;
}

/** `groundRevision` answers another value whenever the drawn ground has changed. */
export type MakeLabels = (
  container: HTMLElement,
  camera: PerspectiveCamera,
  heightAt: HeightFunction,
  groundRevision?: () => unknown,
) => LabelEngine;
