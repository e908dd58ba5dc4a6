// Snow and land cover on nodes: built a few a frame, what is seen and near first, and faded in. A new node
// starts on what its ancestor shows, so that snow never blinks out under a moving camera.
import type { DataTexture, Texture, Vector3 } from 'three';
import { ancestorAt, key } from '../../geo/mercator.ts';
import type { UnitRect } from '../../geo/rectangles.ts';
import type { CellSource } from '../../ground/cells/cell-source.ts';
import { halfTexture, landcoverTexture, rgba8NearestTexture } from '../../ground/data-textures.ts';
import { EMPTY_F16, EMPTY_LC } from '../../ground/placeholders.ts';
import { isLeaving, LAYER_LANDCOVER, LAYER_POWDER } from '../../ground/shader/layer-codes.ts';
import { distanceTo } from '../cut/screen-size.ts';
import { meanOf } from '../far-snow.ts';
import type { MercLRU } from '../merc-lru.ts';
import type { MercNode } from '../node/node.ts';
import { makeNodeTexture, type NodeTexEntry } from '../node/node-textures.ts';
import {
  type CellAt,
  FIELD_SIZE,
  type FieldName,
  makeNodeFieldPlan,
  type NodeFieldPlan,
  nodeSignature,
  resampleNodeField,
  resampleNodeRaster,
  snowSize,
} from '../node-fields.ts';
import { forgetAvalanche } from './avalanche/idle.ts';
import { OWN_TERRAIN_Z, terrainOf, wearAvalanche } from './avalanche/nodes.ts';
import { wantsAvalanche } from './avalanche/state.ts';
import { animate } from './fades.ts';
import type { FieldMemo, RevealGate } from './field-state.ts';
import { dropOldSnow, epochOf } from './kept-fields.ts';
import type { SceneState } from './state.ts';

/** Textures built in one pass, and the time after which no further one starts. */
const BUILDS = 8;
const BUILD_MS = 4;
/** Nor is any further node looked at: a view that jumps has a hundred new ones. */
const PASS_MS = 8;
const PLANS = 1024;
const MEMOS = 512;
const FEWEST_MEMOS = 64;
const REVEAL_MS = 2500;
const WHOLE: UnitRect = [0, 0, 1, 1];

function planOf(
  s: SceneState,
  { z, x, y, key: nodeKey }: MercNode,
  isArea: boolean,
): NodeFieldPlan {
  const plans = isArea ? s.fields.areaPlans : s.fields.pointPlans;
  let plan = plans.get(nodeKey);
  if (!plan) {
    plan = makeNodeFieldPlan(z, x, y, isArea ? snowSize(z) : FIELD_SIZE, isArea);
    if (plans.size >= PLANS) plans.delete(plans.keys().next().value as string);
    plans.set(nodeKey, plan);
  }
  return plan;
}

const isLive = (texture: Texture | null): texture is Texture =>
  texture !== null && texture !== EMPTY_F16 && !texture.userData.dead;

/** One pass over the nodes that wait. `cam` orders them; without it deep ones go first. */
export function syncFields(s: SceneState, cam: Vector3 | null): void {
  const { cellSource } = s.options;
  const { fields } = s;
  if (!cellSource) return;
  const snowRev = cellSource.snowTiles?.rev ?? 0;
  const hasNews =
    cellSource.fieldsRev !== fields.seenRev ||
    snowRev !== fields.seenSnowRev ||
    cellSource.avy !== s.avalanche.seenLayer;
  s.avalanche.seenLayer = cellSource.avy;
  fields.seenRev = cellSource.fieldsRev;
  fields.seenSnowRev = snowRev;
  let isWaiting = false;
  for (const node of s.nodes.values()) {
    if (hasNews) node._needsFieldSync = true;
    isWaiting ||= node._needsFieldSync || !node.fieldInit;
  }
  if (isWaiting) {
    const waiting = [...s.nodes.values()].filter((node) => node._needsFieldSync || !node.fieldInit);
    new FieldPass(s, cellSource, epochOf(s)).run(inOrder(waiting, cam));
  } else fields.pending = false;
  checkReveal(s);
}

function inOrder(nodes: MercNode[], cam: Vector3 | null): MercNode[] {
  const rank = new Map(
    nodes.map((node) => [node, cam ? distanceTo(node.boxObj, cam) : -node.z] as const),
  );
  const isHidden = ({ mesh }: MercNode) => (mesh.visible ? 0 : 1);
  const place = (node: MercNode) => rank.get(node) as number;
  return nodes.sort((a, b) => isHidden(a) - isHidden(b) || place(a) - place(b));
}

interface Answer {
  readonly ready: boolean;
  readonly bound: boolean;
  /** Nothing to do until the layer has faded out, which draws frames of its own. */
  readonly isLeaving?: true;
}
type Resolved = { readonly ready: boolean; readonly entry?: NodeTexEntry };

const READY: Resolved = { ready: true };
const NOT_READY: Resolved = { ready: false };
const WAITING: Answer = { ready: false, bound: false };
const LEAVING: Answer = { ...WAITING, isLeaving: true };

/** The work of one frame, within its share of time. */
class FieldPass {
  readonly #s: SceneState;
  readonly #source: CellSource;
  readonly #epoch: string;
  readonly #startMs: number;
  #builds = 0;

  constructor(s: SceneState, source: CellSource, epoch: string) {
    this.#s = s;
    this.#source = source;
    this.#epoch = epoch;
    this.#startMs = s.now();
  }

  run(nodes: readonly MercNode[]): void {
    let hasMore = false;
    let hasWork = false;
    let hasBound = false;
    for (const node of nodes) {
      if (this.#s.now() - this.#startMs >= PASS_MS) {
        hasMore = true;
        hasWork = true;
        break;
      }
      const answers = [this.#snowOf(node), this.#coverOf(node), this.#dangerOf(node)];
      hasBound ||= answers.some(({ bound }) => bound);
      hasWork ||= answers.some((answer) => !answer.ready && !answer.isLeaving);
      node._needsFieldSync = answers.some(({ ready }) => !ready);
      hasMore ||= node._needsFieldSync;
    }
    const s = this.#s;
    if (!wantsAvalanche(s)) forgetAvalanche(s);
    s.fields.pending = hasMore;
    if (this.#builds) {
      const { fields } = s.counts;
      fields.frames++;
      fields.lastFrameResamples = this.#builds;
      fields.lastFrameMs = Math.round(100 * (s.now() - this.#startMs)) / 100;
    }
    if (hasBound) {
      dropOldSnow(s);
      s.fields.textures.trim();
      s.fields.landcover.trim();
      s.avalanche.regions.trim();
    }
    if (hasWork || hasBound) (s.options.poke ?? s.options.onChange)?.();
  }

  #cellAt: CellAt = (cellKey) => this.#source.tilesByInt.get(cellKey);

  #idOf = (object: object): number => {
    const { fields } = this.#s;
    let id = fields.ids.get(object);
    if (id === undefined) {
      id = fields.nextId++;
      fields.ids.set(object, id);
    }
    return id;
  };

  /** Both days ready-made where they are there, else what the cells hold of both. */
  #pairOf(node: MercNode, plan: NodeFieldPlan) {
    const { z, x, y } = node;
    const { snowTiles } = this.#source;
    const made = (['A', 'B'] as const).map((day) => snowTiles?.nodeField(day, z, x, y) ?? null);
    const isWhole = made.every((field, i) => field || (i > 0 && !snowTiles?.days.B));
    return (['fieldA', 'fieldB'] as const).map((name, i) => {
      const ready = isWhole && made[i];
      if (!ready) {
        return {
          sig: nodeSignature(plan, this.#cellAt, name, this.#idOf),
          size: plan.size,
          halves: () => resampleNodeField(plan, this.#cellAt, name),
        };
      }
      const halves = () => {
        this.#s.counts.fields.snowTiles++;
        return ready.u16;
      };
      return { sig: ready.sig, size: FIELD_SIZE, halves };
    });
  }

  #snowOf(node: MercNode): Answer {
    const plan = planOf(this.#s, node, true);
    const [a, b] = this.#pairOf(node, plan);
    const { fieldA: sigA, fieldB: sigB } = this.#begun(node) ?? { fieldA: a.sig, fieldB: b.sig };
    const isNewest = sigA === a.sig && sigB === b.sig;
    const { hasA, hasB } = node.mat.uniforms;
    // Two days must never be subtracted from each other, also when only one of the pair is left.
    const isStale = (hasA.value > 0 || hasB.value > 0) && node.fieldEpoch !== this.#epoch;
    const mustDecide = !node.fieldInit || isStale;
    const newA = mustDecide || sigA !== node.fieldSigA;
    const newB = mustDecide || sigB !== node.fieldSigB;
    // The earlier day is let go of with the layer, which is in the picture until it has faded out.
    if (!mustDecide && !sigB && newB && isLeaving(this.#s.shared, LAYER_POWDER)) return LEAVING;
    const { textures, begun } = this.#s.fields;
    if (!newA && !newB) {
      begun.delete(node);
      return { ready: isNewest, bound: false };
    }
    const make =
      ({ halves, size }: typeof a) =>
      () =>
        halfTexture(halves(), size, size);
    const resolvedA = newA ? this.#resolve(node, 'fieldA', sigA, textures, make(a)) : READY;
    const isAMade = newA && this.#isMade(node, 'fieldA', sigA);
    const resolvedB = newB
      ? this.#resolve(node, 'fieldB', sigB, textures, make(b), isAMade)
      : READY;
    const texA = newA ? (resolvedA.entry?.tex ?? null) : bound(node, 'fieldA', 'hasA');
    const texB = newB ? (resolvedB.entry?.tex ?? null) : bound(node, 'fieldB', 'hasB');
    const ready = resolvedA.ready && resolvedB.ready;
    if (!ready) begun.set(node, { epoch: this.#epoch, fieldA: sigA, fieldB: sigB });
    if (ready) this.#bind(node, texA, texB, sigA, sigB);
    // Both days or neither: a fine one less a coarse one would be snow that never fell, or melt on every steep face.
    else return WAITING;
    begun.delete(node);
    return { ready: isNewest, bound: true };
  }

  /**
   * What is being made for a node is finished before its cells are looked at again: while they come in,
   * each changes the signature, and nothing would ever be ready.
   */
  #begun(node: MercNode) {
    const pair = this.#s.fields.begun.get(node);
    const isHeld = (name: FieldName) => !pair?.[name] || this.#isMade(node, name, pair[name]);
    return pair?.epoch === this.#epoch && isHeld('fieldA') && isHeld('fieldB') ? pair : undefined;
  }

  #isMade = (node: MercNode, name: FieldName, sig: string): boolean =>
    this.#s.fields.textures.peek(`${node.key}|${name}|${sig}`) !== undefined;

  #coverOf(node: MercNode): Answer {
    const plan = planOf(this.#s, node, false);
    const sig = nodeSignature(plan, this.#cellAt, 'lc', this.#idOf);
    if (sig === node.lcSig) return { ready: true, bound: false };
    if (!sig && isLeaving(this.#s.shared, LAYER_LANDCOVER)) return LEAVING;
    const { ready, entry } = this.#resolve(node, 'lc', sig, this.#s.fields.landcover, () =>
      landcoverTexture(resampleNodeRaster(plan, this.#cellAt, 'lc'), FIELD_SIZE),
    );
    if (!ready) return { ready, bound: false };
    const { lcTex, hasLC } = node.mat.uniforms;
    lcTex.value = entry?.tex ?? EMPTY_LC;
    hasLC.value = entry ? 1 : 0;
    node.lcSig = sig;
    return { ready, bound: true };
  }

  /** Avalanche terrain, and the warning regions that it lies in. */
  #dangerOf(node: MercNode): Answer {
    const s = this.#s;
    if (!wantsAvalanche(s)) return { ready: true, bound: false };
    const terrain = terrainOf(s, node);
    const plan = planOf(s, node, false);
    const sig = nodeSignature(plan, this.#cellAt, 'avyReg', this.#idOf);
    const hasUse = node.z >= OWN_TERRAIN_Z || terrain !== null;
    const isNew = hasUse && sig !== node.avyRegSig && (node.mesh.visible || !node.fieldInit);
    const regions = isNew
      ? this.#resolve(node, 'avyReg', sig, s.avalanche.regions, () =>
          rgba8NearestTexture(
            resampleNodeRaster(plan, this.#cellAt, 'avyReg', 4),
            FIELD_SIZE,
            FIELD_SIZE,
          ),
        )
      : READY;
    const found = regions.entry ? { tex: regions.entry.tex, sig } : null;
    return { ready: regions.ready, bound: wearAvalanche(s, node, terrain, found) };
  }

  #resolve(
    node: MercNode,
    tag: string,
    sig: string,
    cache: MercLRU<NodeTexEntry>,
    make: () => DataTexture,
    /** Also when the frame's time is over. */
    isDue = false,
  ): Resolved {
    if (!sig) return READY;
    const entryKey = `${node.key}|${tag}|${sig}`;
    const held = cache.get(entryKey);
    if (held && !held.dead) return held.uploading ? NOT_READY : { ready: true, entry: held };
    const isOver = this.#builds >= BUILDS || this.#s.now() - this.#startMs >= BUILD_MS;
    if (this.#builds > 0 && isOver && !isDue) return NOT_READY;
    this.#builds++;
    const entry = makeNodeTexture(entryKey, this.#timed(make), this.#epoch);
    cache.set(entryKey, entry);
    if (!this.#s.options.upload) return { ready: true, entry };
    void this.#upload(node, entry, cache);
    return NOT_READY;
  }

  #timed<Made>(make: () => Made): Made {
    const startMs = this.#s.now();
    const made = make();
    const ms = this.#s.now() - startMs;
    const { fields } = this.#s.counts;
    fields.resamples++;
    fields.ms += ms;
    fields.maxMs = Math.max(fields.maxMs, ms);
    return made;
  }

  async #upload(node: MercNode, entry: NodeTexEntry, cache: MercLRU<NodeTexEntry>): Promise<void> {
    const s = this.#s;
    const isWanted = () =>
      !s.disposed &&
      s.nodes.get(node.key) === node &&
      cache.peek(entry.key) === entry &&
      entry.epoch === epochOf(s);
    entry.uploading = true;
    s.uploadPending++;
    const isUploaded = await s.options.upload?.(entry.tex, isWanted).catch(() => false);
    s.uploadPending--;
    entry.uploading = false;
    if (!isUploaded || !isWanted()) {
      if (cache.peek(entry.key) === entry) cache.delete(entry.key);
      if (!entry.dead) entry.dispose();
    }
    node._needsFieldSync = true;
    if (!s.disposed) s.options.onChange?.();
  }

  #bind(
    node: MercNode,
    texA: Texture | null,
    texB: Texture | null,
    sigA: string,
    sigB: string,
  ): void {
    const s = this.#s;
    s.fields.inUse = null;
    const u = node.mat.uniforms;
    const hadA = u.hasA.value > 0;
    const wasInit = node.fieldInit;
    node.fieldSigA = sigA;
    node.fieldSigB = sigB;
    node.fieldInit = true;
    // Cells that are only not loaded just now leave the same day's snow where it is.
    if (!texA && hadA && node.fieldEpoch === this.#epoch) return;
    const hadOwnA = hadA && !node.fieldSeed;
    const isNew = (tex: Texture | null, name: FieldName, has: 'hasA' | 'hasB') =>
      tex !== null && u[has].value > 0 && u[name].value !== tex;
    if (s.fades.fadeMs > 0 && (isNew(texA, 'fieldA', 'hasA') || isNew(texB, 'fieldB', 'hasB'))) {
      u.fieldAP.value = u.fieldA.value;
      u.fieldBP.value = u.fieldB.value;
      u.hasAP.value = u.hasA.value;
      u.hasBP.value = u.hasB.value;
      u.frectP.value.copy(u.frectA.value);
      animate(s, u.fmix, 1, () => forgetPrevious(s, node), 0);
    } else if (texA && !hadA && wasInit && s.shared.ovOn.value <= 0) {
      // The ground has been seen without snow.
      animate(s, u.fmix, 1, undefined, 0);
    } else if (!texA) {
      s.fades.stop(u.fmix);
      u.fmix.value = 1;
      forgetPrevious(s, node);
    }
    if (texA && !hadOwnA && s.shared.ovOn.value > 0) {
      if (s.fields.reveal) s.fields.reveal.waiting.add(node);
      else animate(s, u.ovTile, 0);
    } else if ((texA !== null) !== hadOwnA || !wasInit) {
      s.fades.stop(u.ovTile);
      u.ovTile.value = texA ? 0 : 1;
    }
    u.fieldA.value = texA ?? EMPTY_F16;
    u.hasA.value = texA ? 1 : 0;
    u.fieldB.value = texB ?? EMPTY_F16;
    u.hasB.value = texB ? 1 : 0;
    u.frectA.value.set(...WHOLE);
    node.fieldSeed = false;
    node.fieldEpoch = this.#epoch;
  }
}

const bound = ({ mat: { uniforms } }: MercNode, name: FieldName, has: 'hasA' | 'hasB') =>
  uniforms[has].value > 0 ? uniforms[name].value : null;

function forgetPrevious(s: SceneState, { mat: { uniforms } }: MercNode): void {
  s.fields.inUse = null;
  uniforms.fieldAP.value = EMPTY_F16;
  uniforms.fieldBP.value = EMPTY_F16;
  uniforms.hasAP.value = 0;
  uniforms.hasBP.value = 0;
}

function memoOf(node: MercNode): FieldMemo {
  const { fieldA, fieldB, hasB, frectA, ovTile } = node.mat.uniforms;
  const { x, y, z, w } = frectA.value;
  return {
    texA: fieldA.value,
    texB: hasB.value > 0 ? fieldB.value : null,
    rect: [x, y, z, w],
    epoch: node.fieldEpoch ?? '',
    ovTile: ovTile.value,
  };
}

/** Lets a new node start on what lies or lay there; answers whether there was any. */
export function seedFields(s: SceneState, node: MercNode): boolean {
  if (!s.options.cellSource) return false;
  const epoch = epochOf(s);
  const needsPair = s.shared.layerMode.value === LAYER_POWDER;
  const isGood = (memo: FieldMemo | undefined): memo is FieldMemo =>
    memo?.epoch === epoch &&
    isLive(memo.texA) &&
    // What a node kept from when the depth was shown has no earlier day: a change would be unknown there.
    (memo.texB === null ? !needsPair : isLive(memo.texB));
  for (let level = node.z; level >= 0; level--) {
    const nodeKey = key(...ancestorAt(node.z, node.x, node.y, level));
    const drawn = level < node.z ? s.nodes.get(nodeKey) : undefined;
    const shown = drawn && drawn.mat.uniforms.hasA.value > 0 ? memoOf(drawn) : undefined;
    const memo = isGood(shown) ? shown : s.fields.memos.get(nodeKey);
    if (!isGood(memo)) continue;
    const parts = 2 ** (node.z - level);
    const [left, top, width, height] = memo.rect;
    const u = node.mat.uniforms;
    u.frectA.value.set(
      left + ((node.x % parts) / parts) * width,
      top + ((node.y % parts) / parts) * height,
      width / parts,
      height / parts,
    );
    u.fieldA.value = memo.texA;
    u.hasA.value = 1;
    u.fieldB.value = memo.texB ?? EMPTY_F16;
    u.hasB.value = memo.texB ? 1 : 0;
    u.ovTile.value = memo.ovTile;
    node.fieldSeed = true;
    node.fieldEpoch = epoch;
    s.fields.inUse = null;
    s.counts.fields.seeds++;
    return true;
  }
  return false;
}

function keepMemo({ fields }: SceneState, nodeKey: string, memo: FieldMemo): void {
  const { memos, textures } = fields;
  memos.delete(nodeKey);
  memos.set(nodeKey, memo);
  // A full cache gets room back by and by.
  const isFull = textures.held() > textures.max;
  const most = isFull ? Math.max(FEWEST_MEMOS, memos.size - 2) : MEMOS;
  for (const oldest of memos.keys()) {
    if (memos.size <= most) break;
    memos.delete(oldest);
  }
  fields.inUse = null;
}

export function rememberFields(s: SceneState, node: MercNode): void {
  if (node.mat.uniforms.hasA.value > 0) keepMemo(s, node.key, memoOf(node));
}

/** Draws what a node shows into its square of a larger one; answers how many texels that were. */
function paste(
  out: Uint16Array,
  texture: Texture,
  [left, top, width, height]: UnitRect,
  [column, row]: readonly [number, number],
  side: number,
): number {
  const {
    data,
    width: w,
    height: h,
  } = texture.image as { data?: Uint16Array; width: number; height: number };
  if (!data) return 0;
  const edges = (from: number, share: number, texels: number) => {
    const all = new Uint16Array(side + 1);
    for (let i = 0; i <= side; i++) all[i] = Math.floor((from + (i / side) * share) * texels);
    return all;
  };
  const columns = edges(left, width, w);
  const rows = edges(top, height, h);
  for (let j = 0; j < side; j++) {
    const to = (row + j) * FIELD_SIZE + column;
    for (let i = 0; i < side; i++) {
      out[to + i] = meanOf(data, w, columns[i], columns[i + 1], rows[j], rows[j + 1]);
    }
  }
  return side * side;
}

/** Puts the snow of nodes that give way together, for the ancestor to start on. */
export function composeMergeFields(
  s: SceneState,
  target: { readonly z: number; readonly x: number; readonly y: number; readonly key: string },
  leaving: readonly MercNode[],
): void {
  const epoch = s.options.cellSource ? epochOf(s) : '';
  const memos = leaving
    .filter((node) => node.mat.uniforms.hasA.value > 0 && node.fieldEpoch === epoch)
    .map((node) => ({ node, memo: memoOf(node) }))
    .filter(({ memo }) => isLive(memo.texA));
  // Shares of the ancestor: with a gap, all would be copied for nothing.
  const covered = memos.reduce((sum, { node }) => sum + 4 ** (target.z - node.z), 0);
  if (covered < 1) return;
  const withB = memos.every(({ memo }) => memo.texB !== null && isLive(memo.texB));
  const outA = new Uint16Array(FIELD_SIZE * FIELD_SIZE);
  const outB = withB ? new Uint16Array(FIELD_SIZE * FIELD_SIZE) : null;
  let copied = 0;
  for (const { node, memo } of memos) {
    const parts = 2 ** (node.z - target.z);
    const side = FIELD_SIZE / parts;
    if (side < 1) continue;
    const corner = [
      (node.x - target.x * parts) * side,
      (node.y - target.y * parts) * side,
    ] as const;
    copied += paste(outA, memo.texA, memo.rect, corner, side);
    if (outB && memo.texB) paste(outB, memo.texB, memo.rect, corner, side);
  }
  if (copied < FIELD_SIZE * FIELD_SIZE) return;
  const make = (halves: Uint16Array<ArrayBuffer>) =>
    makeNodeTexture(
      `${target.key}|merge|${s.fields.nextId++}`,
      halfTexture(halves, FIELD_SIZE, FIELD_SIZE),
    );
  const entryA = make(outA);
  const entryB = outB && make(outB);
  // Remembered first: a full cache would let go of one for the other.
  keepMemo(s, target.key, {
    texA: entryA.tex,
    texB: entryB?.tex ?? null,
    rect: WHOLE,
    epoch,
    ovTile: Math.min(...memos.map(({ memo }) => memo.ovTile)),
  });
  for (const entry of [entryA, entryB]) if (entry) s.fields.textures.set(entry.key, entry);
  s.counts.merge.composed++;
}

/** Opens the gate, or answers the open one. What waits is shown at the latest every `maxMs`. */
export function holdReveal(s: SceneState, maxMs = REVEAL_MS): RevealGate {
  if (s.fields.reveal) return s.fields.reveal;
  const gate: RevealGate = { waiting: new Set(), released: false, cancel: () => {} };
  const rest = () => {
    gate.cancel = s.options.clock.after(maxMs, () => {
      flush(s, gate);
      rest();
    });
  };
  rest();
  s.fields.reveal = gate;
  return gate;
}

function flush(s: SceneState, { waiting }: RevealGate): void {
  if (!waiting.size) return;
  for (const { mat } of waiting)
    if (mat.uniforms.hasA.value > 0) animate(s, mat.uniforms.ovTile, 0);
  waiting.clear();
  s.options.onChange?.();
}

export function releaseReveal(s: SceneState, gate: RevealGate): void {
  if (gate !== s.fields.reveal) return;
  gate.released = true;
  checkReveal(s);
}

/** Lets go once all snow that has come is drawn. */
function checkReveal(s: SceneState): void {
  const gate = s.fields.reveal;
  const hasAll = !s.fields.pending && s.options.cellSource?.fieldsRev === s.fields.seenRev;
  if (!gate?.released || !hasAll) return;
  gate.cancel();
  s.fields.reveal = null;
  flush(s, gate);
}
