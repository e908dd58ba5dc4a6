// Gives the candidates of one update their room, one after the other, and fades what comes and goes.
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { CurveName } from '../../map/ports/labels.ts';
import { FAINTEST } from './candidates.ts';
import type { CurveLayout } from './curve-names.ts';
import { isOnAxis, type Label } from './label.ts';
import type { PlacingView } from './label-view.ts';
import {
  compareFlat,
  compareTilted,
  FLAG_STALK,
  FlatCaps,
  type KindCaps,
  Room,
  SPACING,
  SPACING_ALL,
  scaleOf,
  setBoxAround,
  standLabel,
} from './room.ts';
import { isSameKey, type SightKey, seenShare } from './sight.ts';

const PLACE_FADE_S = 0.3;
const SIGHT_FADE_S = 0.25;
/** A peak's flag stays while this much of its top, in metres, shows over a ridge. */
const TOP_M = 4;
const LEAST_SEEN = 0.02;
/** What must always be found is faint behind the terrain: at full strength it would seem to lie on the ridge in front. */
const LEAST_FORCED = 0.5;
/** Looks along the ground in one update of a moving view; the rest wait for the next. */
const MOVING_SIGHTS = 12;
/** In a moving view a label looks again in every third update only: its fade takes longer than that. */
const SIGHT_TURNS = 3;

export interface PlacingPass extends PlacingView {
  /** Since the last update. */
  readonly seconds: number;
  readonly moving: boolean;
  readonly sightKey: SightKey | null;
  readonly sightHeightAt: HeightFunction;
  /** How many labels fit, Infinity for no limit; and how many of a kind. */
  readonly cap: number;
  readonly kindCaps: KindCaps;
  /** Labels are counted anew when it changes; empty where none are counted. */
  readonly capKey: string;
  /** The page's own panels. */
  readonly kept: readonly ScreenBox[];
  curveOf(label: Label): CurveLayout | null;
  /** Finds out how large it is. */
  measure(label: Label): void;
}

export class Placement {
  readonly room = new Room();
  readonly vis: Label[] = [];
  readonly curves: CurveName[] = [];
  /** Those that stand upright, with those that still fade out. */
  readonly drawn: Label[] = [];
  /** Length of the peaks' flagstalks. */
  stalkPx = 0;
  /** Heights read for labels so far. */
  sightSamples = 0;
  readonly #hide: (label: Label) => void;
  readonly #caps = new FlatCaps();
  #sightsLeft = 0;
  #updates = 0;
  #isFading = false;

  constructor(hide: (label: Label) => void) {
    this.#hide = hide;
  }

  /** Sorts the candidates. True while something fades, so that another update must follow. */
  run(candidates: Label[], pass: PlacingPass): boolean {
    this.vis.length = 0;
    this.curves.length = 0;
    this.drawn.length = 0;
    this.room.clear(pass.kept);
    this.#caps.start(pass.capKey);
    this.#sightsLeft = pass.moving ? MOVING_SIGHTS : Infinity;
    this.#updates++;
    this.#isFading = false;
    this.stalkPx = pass.exag > 0 ? FLAG_STALK * (1 - pass.flat) : 0;
    candidates.sort(pass.isUniform ? compareFlat : compareTilted);
    for (const label of candidates) {
      if (!this.#place(label, pass)) this.#hide(label);
    }
    return this.#isFading;
  }

  /** False for a label that hides at once. */
  #place(label: Label, pass: PlacingPass): boolean {
    const { force } = label;
    const { isUniform, cap, kindCaps, seconds } = pass;
    const isCounted = isUniform && !force;
    if (isCounted && !this.#caps.lets(label, cap, kindCaps)) return false;

    const curve = isOnAxis(label) ? pass.curveOf(label) : null;
    if (isOnAxis(label) && !(curve && label.fo * curve.alpha >= FAINTEST)) return false;
    const isSpaced = isUniform || force || !!curve || this.#isSpaced(label, pass);
    // Most end here: to measure them all would hold up a frame.
    if (!isSpaced && !label.shown) return false;
    if (!curve) pass.measure(label);
    const rects = curve?.rects ?? [standLabel(label, scaleOf(label, pass), this.stalkPx)];
    if (curve) setBoxAround(label, rects);
    const isBeside = !curve && isOutside(label, pass);
    if (!force && !(isSpaced && this.room.isFree(rects))) {
      return !isBeside && !curve && this.#fadeOut(label, pass);
    }

    if (label.ovr || curve) label.occ = 1;
    else {
      const least = force ? LEAST_FORCED : 0;
      this.#follow(label, Math.max(least, this.#visibility(label, pass)), seconds);
    }
    // A label that still fades out behind the terrain keeps its room until then.
    const seen = label.occ ?? 1;
    if (seen < LEAST_SEEN) return false;

    this.room.take(rects);
    if (isCounted) this.#caps.count(label, cap, kindCaps);
    if (!isUniform && !force) this.room.takeAnchor(label);
    label.won = true;
    if (isUniform || force || curve) label.pa = 1;
    else if (label.pa < 1) {
      label.pa = Math.min(1, label.pa + seconds / PLACE_FADE_S);
      this.#isFading = true;
    }
    label.shown = false;
    if (isBeside) return true;

    this.vis.push(label);
    if (curve) {
      const { px, alpha } = curve;
      this.curves.push({ text: label.text ?? '', px, cv: curve, alpha: label.fo * alpha });
    } else this.#draw(label, seen);
    return true;
  }

  #draw(label: Label, seen: number): void {
    label.shown = true;
    label.alpha = label.fo * seen * label.pa;
    this.drawn.push(label);
  }

  #isSpaced(label: Label, { cap, kindCaps, w, h }: PlacingPass): boolean {
    const kindCap = kindCaps.get(label.kind ?? '') ?? 0;
    const ofAll = SPACING_ALL * Math.sqrt((w * h) / cap);
    const ofKind = kindCap > 0 ? SPACING * Math.sqrt((w * h) / kindCap) : 0;
    return this.room.isSpaced(label, ofAll, ofKind);
  }

  /** In the tilted view a label that lost its room fades out where it stands, and takes none. */
  #fadeOut(label: Label, { isUniform, seconds }: PlacingPass): boolean {
    const step = seconds / PLACE_FADE_S;
    if (isUniform || !label.shown || label.pa <= step) return false;
    label.won = false;
    label.pa -= step;
    this.#isFading = true;
    this.#draw(label, label.occ ?? 1);
    return true;
  }

  /** What the terrain leaves to be seen of the label. */
  #visibility(label: Label, pass: PlacingPass): number {
    const { exag, sightKey: key, bend } = pass;
    // On the globe a straight line is not what the eye follows.
    if (exag <= 0 || bend) return 1;
    const { x, z, kind, sight } = label;
    const y = kind === 'peak' ? label.y - label.lift + TOP_M * exag : label.y;
    const isKnown = key && sight?.x === x && sight.y === y && sight.z === z;
    if (isKnown && isSameKey(sight.key, key)) return sight.v;
    const isTurn = !pass.moving || !sight || (label.seq + this.#updates) % SIGHT_TURNS === 0;
    if (!isTurn || this.#sightsLeft <= 0) {
      this.#isFading = true;
      return sight?.v ?? label.occ ?? 1;
    }
    this.#sightsLeft--;
    const { share, samples } = seenShare(pass.eye, x, y, z, exag, pass.sightHeightAt);
    this.sightSamples += samples;
    if (key) label.sight = { key, x, y, z, v: share };
    return share;
  }

  #follow(label: Label, share: number, seconds: number): void {
    const most = seconds / SIGHT_FADE_S;
    label.occ ??= share;
    label.occ += Math.min(most, Math.max(-most, share - label.occ));
    if (label.occ !== share) this.#isFading = true;
  }
}

const isOutside = ({ bx0, by0, bx1, by1 }: Label, { w, h }: PlacingPass) =>
  bx1 < 0 || bx0 > w || by1 < 0 || by0 > h;
