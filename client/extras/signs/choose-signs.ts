// Which signs a frame shows, and where. What decides between two of them knows no camera, so that a moving map
// changes no choice.
import { smoothstep } from '../../geo/smoothstep.ts';
import {
  groundHeightCached,
  HIGHEST_M,
  inViewBand,
  LOWEST_M,
  lineBlocked,
} from '../../ground/readouts/line-of-sight.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import {
  capSpacing,
  compareStable,
  GLYPH_EDGE_NDC,
  type GlyphCandidate,
  tooNear,
} from '../../places/labels/glyph-order.ts';
import { MAST_PX } from './sign-face.ts';
import type { SignFrame } from './sign-frame.ts';
import type { PlacedSign, Sign } from './sign-layer.ts';

/** What a kind says of its signs. */
export interface SignRules<Item extends Sign> {
  /** Metres of ground between the camera and a sign, up to which it is drawn. */
  reachOf(sign: Item): number;
  /** CSS pixels, for a mouse. */
  radiusOf(sign: Item): number;
  /** They keep the distance that an even spread of one sign to so many CSS px² has; none unless given. */
  readonly areaPx2?: number;
  /** Neither keeps that distance nor makes others keep it. */
  standsAlone?(sign: Item): boolean;
  /** The view distances in metres where signs are gone, each after a fade; else they go as the map lies flat. */
  readonly gates?: { readonly farthestM: number; of(sign: Item): number };
  /** Metres from the camera within which names make way for a sign, and not the sign for them; 0 unless given. */
  firmWithin?(sign: Item): number;
  /** Signs have no importance but that of being near. */
  readonly isNearestFirst?: boolean;
  /** So many are drawn at most. */
  readonly most?: number;
  /** Stands over what else is at its place. */
  readonly hasMast?: true;
}

/** Metres over the ground, so that a slope does not cut through a sign. */
const LIFT_M = 8;
/** What a finger needs over what a mouse does. */
const TOUCH_SCALE = 1.18;
/** Free around each sign, in CSS pixels. */
const GAP_PX = 2;
const LEAST_ALPHA = 0.02;
/** The fade takes this share of a gate. */
const GATE_FADE = 0.2;
const FEWEST = 2;
/** Until the camera has moved by this share of its distance from a sign, what it sees of the sign stays. */
const SIGHT_STEP = 0.003;

interface Candidate<Item extends Sign> extends GlyphCandidate, PlacedSign<Item> {
  s: Item;
  sx: number;
  sy: number;
  r: number;
  y: number;
  alpha: number;
  sel: boolean;
  won: boolean;
  awayM: number;
  mastPx: number;
  caption?: ScreenBox;
}

/** Whether a mountain hid the sign from there. */
interface Sight {
  x: number;
  y: number;
  z: number;
  /** The sign's own height, which changes as the map lies flat. */
  signY: number;
  revision: number;
  isBlocked: boolean;
}

const nearestFirst = (a: Candidate<Sign>, b: Candidate<Sign>) => a.awayM - b.awayM;

export class SignChooser<Item extends Sign> {
  readonly #rules: SignRules<Item>;
  /** Records for as many signs as were ever in view at once. */
  readonly #pool: Candidate<Item>[] = [];
  readonly #candidates: Candidate<Item>[] = [];
  /** x, y, x, y, … of those that keep their distance. */
  readonly #anchors: number[] = [];
  readonly #sights = new WeakMap<Item, Sight>();
  #won = new Set<string>();
  #lost = new Set<string>();

  constructor(rules: SignRules<Item>) {
    this.#rules = rules;
  }

  /**
   * Replaces what `placed` lists, and takes the room. The records are good until the next frame. `captionOf` may
   * take room for a sign's name as soon as the sign has its place.
   */
  choose(
    signs: readonly Item[],
    frame: SignFrame,
    selected: string | null,
    isTouch: boolean,
    placed: PlacedSign<Item>[],
    captionOf?: (sign: PlacedSign<Item>, awayM: number) => ScreenBox | undefined,
  ): void {
    placed.length = 0;
    const { isNearestFirst, firmWithin, areaPx2, standsAlone, most = Infinity } = this.#rules;
    const { w, h, room } = frame;
    const layerAlpha = this.#layerAlpha(frame);
    if (layerAlpha <= LEAST_ALPHA) return;

    this.#gather(signs, frame, selected, layerAlpha);
    const candidates = this.#candidates;
    candidates.sort(isNearestFirst ? nearestFirst : compareStable);
    const cap = areaPx2 ? Math.max(FEWEST, Math.round((w * h) / areaPx2)) : 0;
    const spacing = cap && capSpacing(w, h, cap);
    const anchors = this.#anchors;
    anchors.length = 0;
    [this.#won, this.#lost] = [this.#lost, this.#won];
    this.#won.clear();
    for (const candidate of candidates) {
      if (placed.length >= most) break;
      const { s, sx, sy, y, sel, awayM } = candidate;
      const isAlone = standsAlone?.(s) ?? false;
      if (!sel && !isAlone && spacing && tooNear(anchors, sx, sy, spacing)) continue;
      const r = this.#rules.radiusOf(s) * (isTouch ? TOUCH_SCALE : 1);
      const side = r + GAP_PX;
      const isFirm = sel || awayM < (firmWithin?.(s) ?? 0);
      if (!sel) {
        if (!room.isFree(sx - side, sy - side, sx + side, sy + side, isFirm)) continue;
        if (this.#isHidden(s, y, awayM, frame)) continue;
      }
      room.take(sx - side, sy - side, sx + side, sy + side, isFirm);
      if (!isAlone || sel) anchors.push(sx, sy);
      this.#won.add(s._k);
      candidate.r = r;
      candidate.mastPx = room.topOfName(sx, sy + r, sy + MAST_PX) - sy;
      placed.push(candidate);
      candidate.caption = captionOf?.(candidate, awayM);
    }
  }

  #isHidden(sign: Item, y: number, awayM: number, frame: SignFrame): boolean {
    const { eye, exag, ground, revision } = frame;
    const last = this.#sights.get(sign);
    if (last?.revision === revision) {
      const movedM =
        Math.abs(eye.x - last.x) +
        Math.abs(eye.y - last.y) +
        Math.abs(eye.z - last.z) +
        Math.abs(y - last.signY);
      if (movedM <= SIGHT_STEP * awayM) return last.isBlocked;
    }
    const isBlocked = lineBlocked(eye, sign.x, y, sign.z, exag, ground).blocked;
    this.#sights.set(sign, { x: eye.x, y: eye.y, z: eye.z, signY: y, revision, isBlocked });
    return isBlocked;
  }

  #layerAlpha({ relief, viewM }: SignFrame): number {
    const { gates } = this.#rules;
    return gates ? Number(viewM < gates.farthestM) : relief;
  }

  #gather(
    signs: readonly Item[],
    frame: SignFrame,
    selected: string | null,
    layerAlpha: number,
  ): void {
    const { gates, hasMast } = this.#rules;
    const mastPx = hasMast ? MAST_PX : 0;
    const { w, h, eye, pv, exag, viewM, ground, revision } = frame;
    const candidates = this.#candidates;
    candidates.length = 0;
    if (!pv) return;
    const [lowY, highY] = [LOWEST_M * exag, HIGHEST_M * exag + 20];
    for (const s of signs) {
      const { x, z } = s;
      const sel = s._k === selected;
      const awayM = Math.sqrt((x - eye.x) ** 2 + (z - eye.z) ** 2);
      if (!sel) {
        if (awayM > this.#rules.reachOf(s)) continue;
        if (gates && viewM >= gates.of(s)) continue;
        if (!inViewBand(pv, x, z, lowY, highY, GLYPH_EDGE_NDC + 0.04)) continue;
      }
      const y = groundHeightCached(s, ground, revision) * exag + LIFT_M;
      const depth = pv[3] * x + pv[7] * y + pv[11] * z + pv[15];
      // Also where no ground is loaded.
      if (!(depth > 0)) continue;
      const right = (pv[0] * x + pv[4] * y + pv[8] * z + pv[12]) / depth;
      const up = (pv[1] * x + pv[5] * y + pv[9] * z + pv[13]) / depth;
      if (Math.abs(right) >= GLYPH_EDGE_NDC || Math.abs(up) >= 1.02) continue;
      let alpha = layerAlpha;
      if (!sel) {
        const sightM = Math.sqrt(awayM ** 2 + (y - eye.y) ** 2);
        alpha *= 1 - smoothstep(sightM, frame.fogNear, frame.fogFar);
        if (gates) {
          const gateM = gates.of(s);
          alpha *= 1 - smoothstep(viewM, (1 - GATE_FADE) * gateM, gateM);
        }
        if (alpha <= LEAST_ALPHA) continue;
      }
      const candidate = this.#record(candidates.length, s);
      candidate.s = s;
      candidate.sx = ((right + 1) / 2) * w;
      candidate.sy = ((1 - up) / 2) * h - mastPx;
      candidate.y = y;
      candidate.alpha = alpha;
      candidate.sel = sel;
      candidate.won = this.#won.has(s._k);
      candidate.awayM = awayM;
      candidates.push(candidate);
    }
  }

  #record(at: number, s: Item): Candidate<Item> {
    this.#pool[at] ??= {
      s,
      sx: 0,
      sy: 0,
      r: 0,
      y: 0,
      mastPx: 0,
      awayM: 0,
      alpha: 0,
      sel: false,
      won: false,
    };
    return this.#pool[at] as Candidate<Item>;
  }
}
