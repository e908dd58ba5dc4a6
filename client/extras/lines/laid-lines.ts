// Lays the lines of a layer on the ground, and keeps them there: at a glance while the ground comes, and close
// once the view rests. All of it in slices.

import { createSlices, type IsLate, type Slices } from '../../core/slices.ts';
import type { Draped } from '../../ground/draped/draped.ts';
import type { CutProvider } from '../../ground/draped/surface-cut.ts';
import type { DrapedPoly } from '../../ground/draped-line.ts';
import type { LineGround, LineLayerApi } from './line-layer-api.ts';

export interface ChosenLines {
  readonly polys: readonly DrapedPoly[];
  /** Told right before they take the place of the others. */
  drawn(): void;
}

export type LaidLinesApi = Pick<
  LineLayerApi,
  'clock' | 'ts' | 'frame' | 'viewDist' | 'poke' | 'still' | 'cutNow'
>;

/** Of the ground as drawn. */
const revisionOf = ({ surface, drawnRev }: LineGround) => surface?.surfaceRevision ?? drawnRev;

export class LaidLines {
  /** A surface cut is owed. */
  cutWanted = false;
  readonly #line: Draped;
  readonly #api: LaidLinesApi;
  readonly #laid: (ground: LineGround, isLate: IsLate) => Generator<void, void>;
  readonly #slices: Slices;
  /** What the lines were last laid on. */
  #ground: LineGround | null = null;
  #revision = -1;
  /** The lines have been looked at since that one. */
  #lookedAt = -1;
  /** The ground changed while the lines were being laid. */
  #isLookOwed = false;
  /** How finely the lines are to follow which ground; and what the cut that is under way began with. */
  #epoch: unknown = '';
  #cutFrom: unknown = '';
  #hasCut = false;

  /** `laid`: the lines lie on new ground, and what hangs on them follows. */
  constructor(
    line: Draped,
    api: LaidLinesApi,
    laid: (ground: LineGround, isLate: IsLate) => Generator<void, void>,
  ) {
    this.#line = line;
    this.#api = api;
    this.#laid = laid;
    this.#slices = createSlices(api.clock, api.still);
  }

  get isBusy(): boolean {
    return this.#slices.isBusy;
  }

  /** Others are to be drawn as soon as these are laid. */
  hurry(): void {
    this.#slices.hurry();
  }

  /** Puts others in place of the present lines. */
  draw(choose: (isLate: IsLate) => Generator<void, ChosenLines>): void {
    this.#slices.run((isLate) => this.#draw(choose(isLate), isLate), true);
  }

  *#draw(choosing: Generator<void, ChosenLines>, isLate: IsLate): Generator<void, void> {
    const [ground, frame] = [this.#api.ts(), this.#api.frame()];
    if (!ground || !frame) return;
    const { polys, drawn } = yield* choosing;
    if (!this.#line.polys.length) this.#standOn(ground);
    const heightAt = (x: number, z: number) => ground.finestHeightAt(x, z);
    const prepared = yield* this.#line.prepare(polys, frame, heightAt, isLate);
    if (isLate()) yield;
    drawn();
    this.#epoch = '';
    yield* this.#line.swap(prepared, frame, isLate);
    this.#api.poke();
    yield* this.#lay(ground, true, isLate);
  }

  /** The ground may have changed. */
  redrape(): void {
    const ground = this.#api.ts();
    if (!ground) return;
    if (this.isBusy) this.#isLookOwed = true;
    else if (this.#standsOn(ground)) this.#noteCut(ground);
    else this.#slices.run((isLate) => this.#lay(ground, false, isLate), false);
  }

  /** Puts points in where the drawn ground would hide a line, for so many milliseconds. */
  cutSlice(budgetMs: number): { done: boolean; changed: boolean } {
    const ground = this.#api.ts();
    if (this.isBusy) return { done: false, changed: false };
    if (!ground) {
      this.cutWanted = false;
      return { done: true, changed: false };
    }
    const provider = this.#cutGround(ground);
    if (this.#line._cutI === 0) this.#cutFrom = provider.epoch;
    const { done, changed } = this.#line.cutStep(provider, null, budgetMs);
    this.#hasCut ||= changed;
    if (!done) return { done, changed };
    // What was cut first may lie on ground that has changed since.
    this.cutWanted = this.#cutFrom !== provider.epoch;
    this.#epoch = provider.epoch;
    if (this.#hasCut) this.#slices.run((isLate) => this.#lay(ground, true, isLate), false);
    this.#hasCut = false;
    return { done: !this.cutWanted, changed };
  }

  clear(): void {
    this.#slices.cancel();
    this.#line.clear();
    this.#ground = null;
    this.#epoch = '';
    this.cutWanted = false;
  }

  /** `isNew`: other lines or other points lie there. */
  *#lay(ground: LineGround, isNew: boolean, isLate: IsLate): Generator<void, void> {
    let hasMoved = isNew;
    do {
      this.#isLookOwed = false;
      if (!this.#standsOn(ground)) {
        this.#standOn(ground);
        const [revision, lookedAt] = [this.#revision, this.#lookedAt];
        const heightAt = (x: number, z: number) => ground.finestHeightAt(x, z);
        const mayHaveMoved = (x: number, z: number) =>
          (ground.surface?.movedAt?.(x, z) ?? Infinity) > lookedAt;
        if (yield* this.#line.redrapeSlowly(heightAt, isLate, mayHaveMoved)) hasMoved = true;
        this.#lookedAt = revision;
      }
      if (hasMoved) {
        yield* this.#laid(ground, isLate);
        this.#api.poke();
      }
      hasMoved = false;
    } while (this.#isLookOwed);
    this.#noteCut(ground);
  }

  #standOn(ground: LineGround): void {
    if (ground !== this.#ground) this.#lookedAt = -1;
    this.#ground = ground;
    this.#revision = revisionOf(ground);
  }

  #standsOn(ground: LineGround): boolean {
    return ground === this.#ground && revisionOf(ground) === this.#revision;
  }

  /** Finer the nearer the view is, in quarters of a doubling: half of what lines are drawn above the ground by. */
  #cutGround(ground: LineGround): CutProvider {
    const d = Math.max(1, this.#api.viewDist());
    const { liftBase, liftDist } = this.#line.shared;
    const fineness = Math.round(4 * Math.log2(d / 400));
    return {
      heightAt: (x, z) => ground.finestHeightAt(x, z),
      stepAt: (x, z) => 2 * ground.drawnStepAt(x, z),
      tol: Math.max(0.5, 0.5 * (liftBase.value + liftDist.value * d)),
      epoch: `${fineness}:${revisionOf(ground)}`,
    };
  }

  #noteCut(ground: LineGround): void {
    const { epoch } = this.#cutGround(ground);
    if (epoch === this.#epoch) return;
    this.#epoch = epoch;
    this.cutWanted = true;
    if (this.#api.still()) this.#api.cutNow();
  }
}
