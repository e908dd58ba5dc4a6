// Who gets room on the screen. Nothing here knows the camera, so a small pan changes no winner. Pure, but
// for the lists that it keeps. Lengths are CSS pixels of the window.

import { smoothstep } from '../../geo/smoothstep.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import { tooNear } from './glyph-order.ts';
import type { Label } from './label.ts';
import type { PlacingView } from './label-view.ts';

/** Lead of a label that had room in the last update. */
const HYST = 25;
/** Of the distance that an even spread would give, for a kind with a cap and for a phone's labels. */
export const SPACING = 0.6;
export const SPACING_ALL = 0.55;
/** A label shrinks by this share as it nears its reach. */
const DIST_SHRINK = 0.14;
/** From a peak's sign down to its summit, in the tilted view. */
export const FLAG_STALK = 18;
/** Kept free between labels, at the sides and above and below. */
const [SIDE_GAP, ROW_GAP] = [3, 2];
/** From a label's left end to the middle of the sign of its kind. */
const [PEAK_SIGN, SIGN] = [9, 7];

export type KindCaps = ReadonlyMap<string, number>;

/** Forced labels first, then the most important. */
export function compareFlat(a: Label, b: Label): number {
  return Number(b.force) - Number(a.force) || b.prio - a.prio;
}

const score = ({ prio3, prio, won }: Label) => (prio3 ?? prio) + (won ? HYST : 0);

export function compareTilted(a: Label, b: Label): number {
  return Number(b.force) - Number(a.force) || score(b) - score(a) || a.seq - b.seq;
}

export function scaleOf(label: Label, { isUniform }: PlacingView): number {
  if (isUniform || label.force) return 1;
  const scale = (label.size0 ?? 1) * (1 - DIST_SHRINK * smoothstep(label.rr, 0.35, 1));
  return Math.round(scale * 50) / 50;
}

/** Sets the label's box, and answers the room that it needs: a peak's flag stands on its stalk. */
export function standLabel(label: Label, scale: number, stalk: number): ScreenBox {
  const { kind, sx, sy } = label;
  const [w, h] = [label.w * scale, label.h * scale];
  label.scl = scale;
  if (kind === 'peak') {
    const bottom = label.gsy - stalk * scale + 0.5 * h * (1 - stalk / FLAG_STALK);
    setBox(label, sx - PEAK_SIGN * scale, bottom - h, w, h);
    return [label.bx0, label.by0, label.bx1, bottom + stalk * scale];
  }
  const isCentred = kind === 'range' || label.ovr || label.globe;
  setBox(label, isCentred ? sx - w / 2 : sx - SIGN * scale, sy - h / 2, w, h);
  return [label.bx0, label.by0, label.bx1, label.by1];
}

function setBox(label: Label, x: number, y: number, w: number, h: number): void {
  label.letters = null;
  label.bx0 = x;
  label.by0 = y;
  label.bx1 = x + w;
  label.by1 = y + h;
}

export function setBoxAround(label: Label, rects: readonly ScreenBox[]): void {
  label.scl = 1;
  label.letters = rects;
  [label.bx0, label.by0, label.bx1, label.by1] = rects[0];
  for (const rect of rects) {
    label.bx0 = Math.min(label.bx0, rect[0]);
    label.by0 = Math.min(label.by0, rect[1]);
    label.bx1 = Math.max(label.bx1, rect[2]);
    label.by1 = Math.max(label.by1, rect[3]);
  }
}

/** Names ask thousands of times a frame: a box that is taken apart by names makes an object for each number. */
export const overlaps = (a: ScreenBox, b: ScreenBox) =>
  a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1];

/** The room of one update: what is taken already, and by whom. */
export class Room {
  /** x0, y0, x1, y1, x0, … */
  readonly placed: number[] = [];
  readonly #anchors: number[] = [];
  readonly #anchorsByKind = new Map<string | undefined, number[]>();
  #kept: readonly ScreenBox[] = [];

  /** `kept` are the page's own panels. */
  clear(kept: readonly ScreenBox[]): void {
    this.placed.length = 0;
    this.#anchors.length = 0;
    for (const anchors of this.#anchorsByKind.values()) anchors.length = 0;
    this.#kept = kept;
  }

  isFree(rects: readonly ScreenBox[]): boolean {
    return rects.every((rect) => !this.#isTaken(rect));
  }

  #isTaken(rect: ScreenBox): boolean {
    if (this.#kept.some((box) => overlaps(rect, box))) return true;
    const { placed } = this;
    const [x0, y0, x1, y1] = rect;
    for (let i = 0; i < placed.length; i += 4) {
      if (
        x0 < placed[i + 2] + SIDE_GAP &&
        x1 > placed[i] - SIDE_GAP &&
        y0 < placed[i + 3] + ROW_GAP &&
        y1 > placed[i + 1] - ROW_GAP
      )
        return true;
    }
    return false;
  }

  /** A cap in the tilted view is a distance between labels: counting would favour what is on the screen. */
  isSpaced({ sx, sy, kind }: Label, spacing: number, kindSpacing: number): boolean {
    if (tooNear(this.#anchors, sx, sy, spacing)) return false;
    return !tooNear(this.#anchorsByKind.get(kind) ?? [], sx, sy, kindSpacing);
  }

  take(rects: readonly ScreenBox[]): void {
    for (const rect of rects) this.placed.push(...rect);
  }

  takeAnchor({ sx, sy, kind }: Label): void {
    this.#anchors.push(sx, sy);
    const ofKind = this.#anchorsByKind.get(kind);
    if (ofKind) ofKind.push(sx, sy);
    else this.#anchorsByKind.set(kind, [sx, sy]);
  }
}

/**
 * Caps on the flat map. Labels are counted once for each zoom; until it changes, whoever is as important as
 * the last one counted may show, so that panning lets the same names through.
 */
export class FlatCaps {
  #key = '';
  #isFrozen = false;
  #count = 0;
  #bar = -Infinity;
  readonly #kindCounts = new Map<string, number>();
  readonly #kindBars = new Map<string, number>();

  /** An empty key forgets the bars. */
  start(key: string): void {
    this.#isFrozen = key !== '' && key === this.#key;
    this.#key = key;
    if (this.#isFrozen) return;
    this.#count = 0;
    this.#bar = -Infinity;
    this.#kindCounts.clear();
    this.#kindBars.clear();
  }

  lets({ prio, kind = '' }: Label, cap: number, kindCaps: KindCaps): boolean {
    const kindCap = kindCaps.get(kind);
    if (kindCap !== undefined && kindCap <= 0) return false;
    if (this.#isFrozen) {
      const kindBar = kindCap === undefined ? undefined : this.#kindBars.get(kind);
      return prio >= this.#bar && prio >= (kindBar ?? -Infinity);
    }
    return this.#count < cap && (this.#kindCounts.get(kind) ?? 0) < (kindCap ?? Infinity);
  }

  count({ prio, kind = '' }: Label, cap: number, kindCaps: KindCaps): void {
    if (this.#isFrozen) return;
    if (++this.#count === cap) this.#bar = prio;
    const ofKind = (this.#kindCounts.get(kind) ?? 0) + 1;
    this.#kindCounts.set(kind, ofKind);
    if (ofKind === kindCaps.get(kind)) this.#kindBars.set(kind, prio);
  }
}
