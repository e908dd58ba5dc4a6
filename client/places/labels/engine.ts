// Keeps the map's names standing: towns, peaks, ski areas, valleys, ranges, the reader's own place.
import type { PerspectiveCamera } from 'three';
import type { Clock } from '../../core/runtime.ts';
import { FAR_MAP_D, farMapFade } from '../../geo/farmap.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { cameraPV } from '../../ground/readouts/line-of-sight.ts';
import type { CurveName, LabelEngine } from '../../map/ports/labels.ts';
import { type CandidateView, isByDistance, isCandidate, mayReach } from './candidates.ts';
import { curveFor } from './curve-names.ts';
import { hitTest } from './hit-test.ts';
import { createLabel, type Label } from './label.ts';
import type { LabelSheet } from './label-sheet.ts';
import { Placement, type PlacingPass } from './placement.ts';
import { quantizeSightKey, seenShare } from './sight.ts';

/** A fade goes no further in one update, however long the last one is ago. */
const LONGEST_STEP_S = 0.1;
const PHONE_W = 700;
const PHONE_H = 500;
/** CSS pixels of a phone's window for each label. */
const PX_PER_LABEL = 24_000;
/** Flat maps whose distances differ by less, as a logarithm, let the same labels through. */
const ZOOM_STEP = 0.002;
/** Of the view's distance: the way that the eye may go before the names in reach are gathered anew. */
const NEAR_SHARE = 0.5;
/**
 * Ski areas where the chosen pass holds come before all other places, the smallest too: tiers of importance lie
 * 100 apart. Those that it covers in part, for some days or at a lower price come after the others.
 */
const PASS_LEADS: Readonly<Record<string, number>> = { included: 800, not_included: 0 };
const PART_LEAD = 400;

/** A range has tens of thousands of names: those that an eye near `x`, `z` may have in reach, and all that are new. */
interface NearLabels {
  readonly labels: Set<Label>;
  readonly x: number;
  readonly z: number;
  readonly wayM: number;
}

export interface LabelsParts {
  readonly sheet: LabelSheet;
  readonly camera: PerspectiveCamera;
  readonly heightAt: HeightFunction;
  readonly groundRevision?: () => unknown;
  readonly clock: Pick<Clock, 'ticksMs'>;
  /** The pointer is a finger. */
  isCoarse(): boolean;
}

export class Labels implements LabelEngine {
  insetTop = 0;
  insetBottom = 0;
  avoid: LabelEngine['avoid'] = null;
  avoidGlass: LabelEngine['avoidGlass'] = null;
  signs: LabelEngine['signs'] = [];
  pin: LabelEngine['pin'] = null;
  fog: LabelEngine['fog'] = null;
  kindCap: LabelEngine['kindCap'] = {};
  flat = 0;
  viewD = 0;
  overview = false;
  curve: LabelEngine['curve'] = null;
  moving = false;
  curated = false;
  curFrom = FAR_MAP_D;
  curT2 = Infinity;
  measure: LabelEngine['measure'] = null;
  poke: LabelEngine['poke'] = null;
  sightHeightAt: LabelEngine['sightHeightAt'] = null;

  hov: Label | null = null;
  readonly heightAt: HeightFunction;
  readonly #parts: LabelsParts;
  /** Thousands go at once when the view moves on, so none may be searched for. */
  readonly #labels = new Set<Label>();
  #items: Label[] | null = [];
  #near: NearLabels | null = null;
  readonly #placement: Placement;
  readonly #candidates: Label[] = [];
  readonly #matrix = new Float64Array(16);
  #seq = 0;
  #lastMs = Number.NaN;
  #isNarrow = false;
  #isPlaced = false;
  #passChanges = 0;

  constructor(parts: LabelsParts) {
    this.#parts = parts;
    this.heightAt = parts.heightAt;
    this.#placement = new Placement((label) => this.hide(label));
  }

  get items(): readonly Label[] {
    this.#items ??= [...this.#labels];
    return this.#items;
  }

  /** Drawn by the last update, in the order placed. */
  get vis(): readonly Label[] {
    return this.#placement.vis;
  }

  get placed(): readonly number[] {
    return this.#placement.room.placed;
  }

  get curves(): readonly CurveName[] {
    return this.#placement.curves;
  }

  get drawn(): readonly Label[] {
    return this.#placement.drawn;
  }

  get stalkPx(): number {
    return this.#placement.stalkPx;
  }

  get sightSamples(): number {
    return this.#placement.sightSamples;
  }

  /** `html` is markup: names in it must have been escaped. */
  add(
    x: number,
    z: number,
    html: string,
    cls = 'lbl',
    maxDist = 90_000,
    lift = 40,
    prio = 0,
  ): Label {
    const label = createLabel({ x, z, html, cls, maxDist, lift, prio, seq: this.#seq++ });
    this.#labels.add(label);
    this.#items?.push(label);
    this.#near?.labels.add(label);
    return label;
  }

  remove(label: Label): void {
    if (!this.#labels.delete(label)) return;
    this.#items = null;
    this.#near?.labels.delete(label);
    this.#drop(label);
    const { vis } = this.#placement;
    const shownAt = vis.indexOf(label);
    if (shownAt >= 0) vis.splice(shownAt, 1);
  }

  clear(): void {
    for (const label of this.#labels) this.#drop(label);
    this.#labels.clear();
    this.#items = [];
    this.#near = null;
    this.#placement.vis.length = 0;
  }

  #drop(label: Label): void {
    this.hide(label);
    this.#parts.sheet.remove(label);
  }

  hide(label: Label): void {
    label.shown = false;
    label.pa = 0;
    label.won = false;
    if (this.hov === label) this.setHover(null);
  }

  setHover(label: Label | null): void {
    if (label === this.hov) return;
    this.hov = label;
    this.poke?.();
  }

  restyle(label: Label, cls: string): void {
    if (cls === label.cls) return;
    label.cls = cls;
    label.isMeasured = false;
    this.#heedPass(label);
    this.#near?.labels.add(label); // one that lights up is shown from anywhere
    if (label.shown) this.poke?.();
  }

  #heedPass(label: Label): void {
    const lead = label.pass ? (PASS_LEADS[label.pass.access] ?? PART_LEAD) : 0;
    const more = lead - label.passLead;
    if (!more) return;
    label.passLead = lead;
    label.prio += more;
    if (label.prio3 !== undefined) label.prio3 += more;
    this.#passChanges++;
  }

  /** Fonts or their sizes have changed. */
  forgetSizes(): void {
    for (const label of this.items) {
      label.isMeasured = false;
      label.adv = null;
    }
  }

  hitTest(x: number, y: number, pad = 5): Label | null {
    return hitTest(this.vis, x, y, pad);
  }

  /** Metres above the sea, or NaN. */
  groundHeight(label: Label, revision = this.#parts.groundRevision?.()): number {
    const { x, z, ground } = label;
    if (revision === undefined || revision === null) return this.heightAt(x, z);
    if (ground?.revision === revision && ground.x === x && ground.z === z) return ground.h;
    const h = this.heightAt(x, z);
    if (ground) {
      ground.revision = revision;
      ground.x = x;
      ground.z = z;
      ground.h = h;
    } else label.ground = { revision, x, z, h };
    return h;
  }

  sightTo(x: number, y: number, z: number, exag: number): number {
    if (exag <= 0) return 1;
    const heightAt = this.sightHeightAt ?? this.heightAt;
    return seenShare(this.#parts.camera.position, x, y, z, exag, heightAt).share;
  }

  update(w: number, h: number, exag = 1): void {
    if (!this.#isPlaced) this.place(w, h, exag);
    this.#isPlaced = false;
    this.#parts.sheet.show(this.drawn, this.moving);
  }

  place(w: number, h: number, exag = 1): void {
    this.#isPlaced = true;
    if (w <= PHONE_W !== this.#isNarrow) {
      this.#isNarrow = !this.#isNarrow;
      this.forgetSizes();
    }
    const revision = this.#parts.groundRevision?.();
    const view = this.#look(w, h, exag, revision);
    const candidates = this.#candidates;
    candidates.length = 0;
    // Tells which labels are switched off, not only how many.
    let switches = 0;
    for (const label of this.#inPlay(view)) {
      if (label.off || label.kindOff) switches += label.seq + 1;
      if (isCandidate(label, view)) candidates.push(label);
      else this.hide(label);
    }
    const isFading = this.#placement.run(candidates, this.#pass(view, revision, switches));
    // One more update sees the view at rest.
    if (isFading || this.moving) this.poke?.();
  }

  /** All others are hidden. */
  #inPlay(view: CandidateView): Iterable<Label> {
    if (!isByDistance(view)) {
      this.#near = null;
      return this.items;
    }
    const { x, z } = view.eye;
    const near = this.#near;
    if (near && Math.hypot(x - near.x, z - near.z) <= near.wayM) return near.labels;
    const wayM = NEAR_SHARE * view.viewD;
    const labels = new Set<Label>();
    for (const label of this.items) {
      if (mayReach(label, view, wayM)) labels.add(label);
      else this.hide(label);
    }
    this.#near = { labels, x, z, wayM };
    return labels;
  }

  #look(w: number, h: number, exag: number, revision: unknown): CandidateView {
    const { flat, viewD, overview, curFrom, fog, insetTop, insetBottom } = this;
    const { camera } = this.#parts;
    cameraPV(camera, this.#matrix);
    return {
      w,
      h,
      exag,
      flat,
      viewD,
      overview,
      insetTop,
      insetBottom,
      eye: camera.position,
      matrix: this.#matrix,
      bend: this.curve && this.curve.k > 0 ? this.curve : null,
      isUniform: flat >= 0.999 || overview,
      isCurated: this.curated && viewD >= curFrom,
      secondTierD: this.curT2,
      farShare: farMapFade(viewD, curFrom),
      haze: fog && [0.85 * fog.fogNear.value, 0.9 * fog.fogFar.value],
      groundHeight: (label) => this.groundHeight(label, revision),
    };
  }

  #pass(view: CandidateView, revision: unknown, switches: number): PlacingPass {
    const { w, h, exag, viewD, eye } = view;
    const { camera, clock, isCoarse, sheet } = this.#parts;
    const nowMs = clock.ticksMs();
    const seconds = (nowMs - this.#lastMs) / 1000 || 0;
    this.#lastMs = nowMs;
    const isPhone = w <= PHONE_W || (h <= PHONE_H && isCoarse());
    const zoom = Math.round(Math.log(Math.max(viewD, 1)) / ZOOM_STEP);
    return {
      ...view,
      seconds: Math.min(LONGEST_STEP_S, Math.max(0, seconds)),
      moving: this.moving,
      sightKey: quantizeSightKey(revision, eye, viewD, exag),
      sightHeightAt: this.sightHeightAt ?? this.heightAt,
      cap: isPhone ? Math.max(6, Math.round((w * h) / PX_PER_LABEL)) : Infinity,
      kindCaps: new Map(
        Object.entries(this.kindCap).map(([kind, cap]) => [
          kind,
          typeof cap === 'function' ? cap(w, h) : cap,
        ]),
      ),
      capKey: view.isUniform
        ? [zoom, w, h, this.items.length, switches, this.#passChanges].join()
        : '',
      kept: [
        ...(this.avoid ?? []),
        ...(this.avoidGlass?.() ?? []),
        ...(this.pin ? [this.pin] : []),
        ...this.signs,
      ],
      curveOf: (label) => curveFor(label, view, camera.fov, this.measure),
      measure: sheet.measure,
    };
  }
}
