// A frame's pass: which nodes the view wants, which of them can be drawn, and what has to be read.
import { Box3, Frustum, type PerspectiveCamera, type Vector3 } from 'three';
import { ancestorAt, key, parentOf, parseKey, SEG, type Tile } from '../../geo/mercator.ts';
import type { MercView, WantedCut } from '../cut/cut.ts';
import { type DrawnNode, drawnSet } from '../cut/drawn-set.ts';
import { distanceTo, frustumOf, nodeTexelPx, pxPerM } from '../cut/screen-size.ts';
import { selectNodes } from '../cut/select-nodes.ts';
import type { MercNode } from '../node/node.ts';
import { SKIRT_STEPS } from '../node/node-shader.ts';
import { openEdges } from '../node/open-edges.ts';
import { bindSeamAtlas } from '../node/seam-atlas.ts';
import { updateSeams } from '../node/seams.ts';
import { awaitTerrain } from './avalanche/nodes.ts';
import { wantsAvalanche } from './avalanche/state.ts';
import { missingNeighbours } from './avalanche/terrain.ts';
import { trimCaches } from './budgets.ts';
import type { Phase } from './counts.ts';
import { syncFields } from './fields.ts';
import { readyShapes } from './ground-mesh.ts';
import {
  fetchHeights,
  heightsBudget,
  joinHeights,
  judgeHoles,
  missingAncestors,
  planHeights,
  sourceAt,
  sourceFor,
} from './heights.ts';
import { advanceMerges, endMerge, startLeaving, stopLeaving } from './merges.ts';
import { bindHeights, createNode, morphFrom, removeNode, surfaceMoved } from './nodes.ts';
import { abortDroppedPictures } from './picture-reads.ts';
import { requestPictures } from './picture-requests.ts';
import { baseProviderFor, syncProviders } from './pictures.ts';
import {
  isMovedOnly,
  isSameLens,
  isSamePose,
  isSameView,
  type Look,
  readPose,
} from './pose-key.ts';
import { armRetry, isTooLate, updateCap } from './request-cap.ts';
import type { SceneState } from './state.ts';
import { viewOf } from './view.ts';

/** A moving view keeps its choice of nodes for so long, and for so many frames on a slow device. */
const REPLAN_MS = 80;
const REPLAN_FRAMES = 3;
/** The camera has jumped: metres, a share of the way to the nearest node, or the cosine of half a turn. */
const JUMP_M = 250;
const JUMP_SHARE = 0.3;
const JUMP_TURN = 0.998;
/** A pass this long ago tells nothing of the camera's speed. */
const SPEED_MS = 250;
/** After such a pause a movement is a new one. */
const LONGEST_FRAME_MS = 1000;
/** CSS pixels that triangles may lie off the ground that they show. A shot has up to four pixels for each. */
const MAY_BE_OFF_PX = { page: 1.5, shot: 0.15 } as const;
/** The flat map shows no heights, but the forecast's border, which turns corners there too. */
const LEAST_EXAG = 0.3;
/** Two or three tiles of this level hold all ground around the first picture, for what comes late or is turned to at once. */
const STAND_IN_Z = 6;

const frustum = new Frustum();
const scratchBox = new Box3();

/** Tells the time since the last phase ended. */
function stopwatch(s: SceneState): (phase: Phase) => void {
  let fromMs = s.now();
  return (phase) => {
    const nowMs = s.now();
    s.counts.phaseMs[phase] += nowMs - fromMs;
    fromMs = nowMs;
  };
}

/** May rest after each step. Nothing may be drawn, nor the camera moved, before the last one. */
export function* update(s: SceneState, look: Look): Generator<void, void> {
  yield* chooseNodes(s, look);
  // Behind the loading screen most nodes make way for others before anybody sees them.
  if (s.group.visible && !s.isOpening) yield* readyShapes(s);
}

function* chooseNodes(s: SceneState, look: Look): Generator<void, void> {
  if (!s.cov || s.disposed || !s.group.visible) {
    s.dirty = true;
    s.wantedHeights = new Map();
    s.wantedPics = new Map();
    abortDroppedPictures(s);
    armRetry(s);
    return;
  }
  const { camera } = look;
  camera.updateMatrixWorld();
  if (s.pictures.provRev !== (s.options.imagery?.provRev ?? 0)) syncProviders(s);
  readPose(s.pose, look, heightsBudget(s), s.shot !== null);
  const moved = !isSamePose(s.pose, s.lastPose);
  if (!s.dirty && !moved) {
    syncFields(s, camera.position);
    return;
  }
  frustumOf(camera, frustum);
  const nowMs = s.now();
  const frameMs = measureSpeed(s, camera, moved, nowMs);
  const keepsCut = mayKeepCut(s, camera, frameMs, nowMs);
  // What has come meanwhile is drawn with the next choice, a few frames later or when its timer is over.
  const isDue = s.cancelReplan === undefined;
  const mayFollow = moved && keepsCut && !isDue && isMovedOnly(s.pose, s.lastPose);
  s.lastPose.set(s.pose);
  if (mayFollow) {
    follow(s, look);
    return;
  }
  s.isPlanning = true;
  try {
    yield* plan(s, look, keepsCut, nowMs);
  } finally {
    s.isPlanning = false;
  }
}

/** Answers how long the last frame of a movement took; 0 where none is under way. */
function measureSpeed(
  s: SceneState,
  { position }: PerspectiveCamera,
  moved: boolean,
  nowMs: number,
): number {
  const last = s.lastPass;
  const sinceMs = last ? nowMs - last.atMs : 0;
  const isRecent = moved && last !== null && sinceMs > 0 && sinceMs < SPEED_MS;
  const mps = isRecent ? (1000 * position.distanceTo(last.cam)) / sinceMs : 0;
  const frameMs = moved && last?.moved && sinceMs < LONGEST_FRAME_MS ? sinceMs : 0;
  updateCap(s, { moved, mps, frameMs, nowMs });
  s.lastPass = { atMs: nowMs, moved, cam: last?.cam.copy(position) ?? position.clone() };
  return frameMs;
}

/** The same nodes from another place: only what is seen of them, and how well, keeps up with the camera. */
function follow(s: SceneState, look: Look): void {
  cull(s, look);
  syncFields(s, look.camera.position);
}

function* plan(s: SceneState, look: Look, keepsCut: boolean, nowMs: number): Generator<void, void> {
  const { camera, viewH, exag } = look;
  s.dirty = false;
  const wereOn = s.imgOn;
  s.imgOn = look.imgOn;

  const ended = stopwatch(s);
  s.counts.passes.passes++;
  const K = pxPerM(camera, viewH);
  if (!keepsCut) select(s, look, K, nowMs);
  ended('select');
  yield;
  if (!s.wanted) return;
  yield* joinHeights(s);
  planHeights(s, s.wanted);
  ended('plan');
  yield;
  s.isChoosing = true;
  const { drawn, missing } = resolveDrawn(s);
  ended('drawn');
  yield;

  const arriving = arrivingNodes(s, drawn);
  keepOrLeave(s, drawn, exag);
  advanceMerges(s, (nodeKey) => drawn.has(nodeKey));
  for (const { spec, parentZ } of arriving) {
    if (s.merges.has(spec.key)) continue;
    createNode(s, spec, exag, parentZ !== undefined, parentZ);
    yield;
  }
  ended('nodes');
  indexDrawn(s);
  s.isChoosing = false;
  const refine = refineDrawn(s);
  yield;
  yield* joinHeights(s); // of tiles that have come since
  yield* joinSeams(s);
  ended('flags');
  yield;
  const unread = listHeights(s, missing, refine, K, camera.position, exag);
  for (const tile of unread) {
    yield;
    if (!s.heightsPending.has(key(...tile))) fetchHeights(s, ...tile);
  }
  ended('request');
  yield;
  cull(s, look);
  const surfaceChanged = s.surfRev !== s.surfSeen;
  s.surfSeen = s.surfRev;
  if (surfaceChanged) {
    surfaceMoved(s);
    s.options.onSurface?.();
  }
  judgeHoles(s);
  const { issued, released } = requestPictures(s, { camera, frustum, K, exag, wereOn });
  ended('cull');
  yield;
  syncFields(s, camera.position);
  if (surfaceChanged || released) trimCaches(s);
  armRetry(s);
  ended('fields');
  if (unread.length || issued) s.options.onResort?.();
}

/** Choosing nodes anew costs more than to draw them. They are chosen once more when the camera comes to rest. */
function mayKeepCut(
  s: SceneState,
  { position, quaternion }: PerspectiveCamera,
  frameMs: number,
  nowMs: number,
): boolean {
  const last = s.selection;
  if (!last) return false;
  if (last.bounds === boundsOf(s) && isSameView(s.pose, last.pose)) return true;
  const hasJumped =
    position.distanceTo(last.cam) > Math.max(JUMP_M, JUMP_SHARE * last.nearestM) ||
    Math.abs(quaternion.dot(last.turn)) < JUMP_TURN;
  if (hasJumped || !isSameLens(s.pose, last.pose)) return false;
  const leftMs = REPLAN_MS - (nowMs - last.atMs);
  const isMoving = frameMs > 0;
  if (isMoving) last.frames++;
  if (leftMs <= 0 && !(isMoving && last.frames < REPLAN_FRAMES)) return false;
  s.cancelReplan ??= s.options.clock.after(Math.ceil(Math.max(leftMs, 2 * frameMs)), () => {
    s.cancelReplan = undefined;
    s.changed();
  });
  return true;
}

const boundsOf = (s: SceneState) => (s.shot ? 'shot' : s.boundsRev);

function select(s: SceneState, { camera, exag, fogFar }: Look, K: number, nowMs: number): void {
  s.cancelReplan?.();
  s.cancelReplan = undefined;
  const cut = chooseCut(s, viewOf(s, camera, frustum, K, exag, fogFar), camera);
  s.counts.passes.selections++;
  // A turning view finds the same leaves in another order.
  const before = new Set(s.wanted?.leaves.map((leaf) => leaf.key));
  const isSame =
    before.size === cut.leaves.length && cut.leaves.every((leaf) => before.has(leaf.key));
  if (!isSame) s.wantedRev++;
  s.wanted = cut;
  let nearestM = Infinity;
  for (const leaf of cut.leaves) if (leaf.inView) nearestM = Math.min(nearestM, leaf.dist);
  s.selection = {
    pose: s.pose.slice(),
    bounds: boundsOf(s),
    atMs: nowMs,
    frames: 0,
    cam: camera.position.clone(),
    turn: camera.quaternion.clone(),
    nearestM,
  };
}

function chooseCut(s: SceneState, view: MercView, camera: PerspectiveCamera): WantedCut {
  const cov = s.cov as NonNullable<SceneState['cov']>;
  const { splitPx, mergeFrac, maxZ, rootZ, maxNodes, shot, imgOn } = s;
  const prevSplit = s.wanted?.split;
  if (!shot?.selectNodes) {
    return selectNodes(view, cov, {
      splitPx,
      mergeFrac,
      maxZ,
      rootZ,
      maxNodes,
      prevSplit,
      keepHidden: true,
    });
  }
  const merc = {
    imgOn,
    _baseProviderFor: (z: number, x: number, y: number) => baseProviderFor(s, z, x, y),
  };
  return shot.selectNodes(view, cov, { maxZ, rootZ, maxNodes, camera, merc });
}

function resolveDrawn(s: SceneState): NonNullable<SceneState['drawnSet']> {
  let leaving = 0;
  for (const node of s.nodes.values()) if (node.leaving) leaving++;
  const signature = [s.wantedRev, s.resRev, s.surfRev, s.planRev, leaving].join();
  if (s.drawnSet?.signature === signature) {
    s.counts.passes.drawnHit++;
    return s.drawnSet;
  }
  const isDrawn = (nodeKey: string) => s.nodes.get(nodeKey)?.leaving === false;
  const isReady = (nodeKey: string) => {
    const node = s.nodes.get(nodeKey);
    if (node && !node.leaving && !node.hSrc.dead) return true;
    const [z, x, y] = parseKey(nodeKey);
    const source = sourceFor(s, nodeKey, z, x, y);
    // Asked of the cache, which so keeps it until its siblings have come too.
    return source !== null && s.heightsCache.get(key(...source)) !== undefined;
  };
  const wanted = s.wanted as NonNullable<SceneState['wanted']>;
  // What is on the screen stays until all that takes its place is there.
  const mayFill = (nodeKey: string) => s.isOpening || !isDrawn(nodeKey);
  const { drawn: nodes, missing } = drawnSet(wanted, isReady, mayFill);
  const drawn = new Map<string, DrawnNode>();
  for (const node of nodes) drawn.set(node.key, node);
  s.drawnSet = { signature, drawn, missing };
  return s.drawnSet;
}

/** What is to be drawn and is not there yet, with the level of the parent's heights if that is drawn now. */
function arrivingNodes(s: SceneState, drawn: NonNullable<SceneState['drawnSet']>['drawn']) {
  const arriving: { spec: DrawnNode; parentZ: number | undefined }[] = [];
  for (const spec of drawn.values()) {
    if (s.nodes.has(spec.key)) continue;
    const parentTile = spec.z > s.rootZ ? parentOf(spec.z, spec.x, spec.y) : null;
    const parent = parentTile && s.nodes.get(key(...parentTile));
    arriving.push({ spec, parentZ: parent?.leaving === false ? parent.srcZ : undefined });
  }
  return arriving;
}

/**
 * Nodes that are drawn no more go toward the ancestor that is. Where none is, they go at once, unless they stand in for
 * one whose heights are still to come.
 */
function keepOrLeave(
  s: SceneState,
  drawn: NonNullable<SceneState['drawnSet']>['drawn'],
  exag: number,
): void {
  let leaves: ReadonlyMap<string, unknown> | undefined;
  const standsIn = (node: MercNode) => {
    leaves ??= new Map(s.wanted?.leaves.map((leaf) => [leaf.key, leaf]));
    return leaves.has(node.key) || ancestorOf(s, node, leaves) !== undefined;
  };
  for (const node of [...s.nodes.values()]) {
    const isDrawn = drawn.has(node.key);
    const target = isDrawn ? undefined : ancestorOf(s, node, drawn);
    if (target) {
      const box = s.boxFor(target.z, target.x, target.y, exag, scratchBox);
      startLeaving(s, node, target, frustum.intersectsBox(box));
    } else if (isDrawn || standsIn(node)) {
      if (node.leaving) stopLeaving(s, node);
      endMerge(s, node.key);
    } else removeNode(s, node.key);
  }
}

function ancestorOf<Node>(s: SceneState, { z, x, y }: MercNode, among: ReadonlyMap<string, Node>) {
  for (let level = z - 1; level >= s.rootZ; level--) {
    const found = among.get(key(...ancestorAt(z, x, y, level)));
    if (found) return found;
  }
  return undefined;
}

/** Replaced only when the surface changed, since everything that reads it starts anew then. */
function indexDrawn(s: SceneState): void {
  if (s.drawnRev === s.surfRev) return;
  s.drawnRev = s.surfRev;
  s.drawn = new Map(s.nodes);
  s.found.fill(undefined);
}

function markEnds({ cov, drawn, rootZ }: SceneState): void {
  if (!cov) return;
  for (const node of drawn.values()) {
    node.mat.uniforms.edgeOpen.value.set(...openEdges(node, cov, drawn, rootZ));
  }
}

function* joinSeams(s: SceneState): Generator<void, void> {
  if (s.seamRev === s.surfRev) return;
  s.boxesOf = null;
  s.seamRev = s.surfRev;
  yield* updateSeams(s.drawn.values());
  yield;
  markEnds(s);
  s.seamAtlas = bindSeamAtlas(s.drawn.values(), s.seamAtlas, s.options.renderer);
}

/** Points nodes at finer heights that have come; answers the tiles that are still wanted. */
function refineDrawn(s: SceneState): Tile[] {
  const refine: Tile[] = [];
  for (const node of s.drawn.values()) {
    if (node.leaving) continue;
    const { z, x, y } = node;
    const planned = s.heightLevels.get(node.key);
    const isCoarse = planned === undefined ? node.srcZ < z : planned > node.srcZ;
    const source = isCoarse ? sourceAt(s, z, x, y, planned ?? z) : null;
    if (!source || source[0] <= node.srcZ) continue;
    const entry = s.liveHeights(key(...source)) && s.heightsCache.get(key(...source));
    if (!entry) {
      refine.push(source);
      continue;
    }
    const before = { entry: node.hSrc, pRect: node.hRect };
    const mayMorph = s.fades.fadeMs > 0 && node.mat.uniforms.morph.value >= 1 && !before.entry.dead;
    bindHeights(s, node, entry, source[0]);
    s.counts.hShare.rebinds++;
    if (mayMorph) morphFrom(s, node, before);
  }
  indexDrawn(s);
  return refine;
}

/** Answers the tiles whose reading is to begin. */
function listHeights(
  s: SceneState,
  missing: readonly string[],
  refine: readonly Tile[],
  K: number,
  cam: Vector3,
  exag: number,
): Tile[] {
  s.wantedHeights = new Map();
  const nowMs = s.now();
  const unread: Tile[] = [];

  const ask = (tile: Tile, hole: boolean, mustCome: boolean, spec = false) => {
    const tileKey = key(...tile);
    if (s.wantedHeights.has(tileKey) || s.liveHeights(tileKey)) return;
    const box = s.boxFor(...tile, exag, scratchBox);
    const dist = distanceTo(box, cam);
    const widthM = box.max.x - box.min.x;
    const isPending = s.heightsPending.has(tileKey);
    if (!mustCome && !hole && !isPending && isTooLate(s, widthM, dist)) {
      s.capSkipped.heights++;
      return;
    }
    const inView = frustum.intersectsBox(box);
    const [z, x, y] = tile;
    s.wantedHeights.set(tileKey, {
      z,
      x,
      y,
      box: { min: box.min.toArray(), max: box.max.toArray() },
      px: inView ? nodeTexelPx(widthM, dist, K) : 0,
      dist,
      inView,
      hole,
      ...(spec && { spec }),
    });
    const waitUntilMs = s.failedHeights.get(tileKey) ?? s.missing404.get(tileKey) ?? 0;
    if (isPending || waitUntilMs > nowMs) return;
    unread.push(tile);
  };

  const askWithAncestors = (source: Tile, hole: boolean) => {
    for (const tile of missingAncestors(s, source)) ask(tile, hole, true);
    ask(source, hole, false);
  };

  if (s.isOpening) {
    const leaves = s.wanted?.leaves ?? [];
    const standIns = leaves.map(({ z, x, y }) =>
      s.cov?.heightsSource(...ancestorAt(z, x, y, Math.min(z, STAND_IN_Z))),
    );
    const seen = leaves.filter(({ inView }) => inView);
    const own = seen.map(({ key: nodeKey, z, x, y }) => sourceFor(s, nodeKey, z, x, y));
    for (const tile of [...standIns, ...own]) if (tile) ask(tile, true, true);
    return unread;
  }
  for (const nodeKey of missing) {
    const [z, x, y] = parseKey(nodeKey);
    const source = sourceFor(s, nodeKey, z, x, y);
    if (source) askWithAncestors(source, !isCovered(s, z, x, y));
  }
  for (const source of refine) askWithAncestors(source, false);
  for (const tile of missingNeighbours(s)) ask(tile, false, false, true);
  for (const tile of s.keptHeights.values()) ask(tile, false, false, true);
  return unread;
}

function isCovered(s: SceneState, z: number, x: number, y: number): boolean {
  for (let level = z; level >= s.rootZ; level--) {
    if (s.drawn.has(key(...ancestorAt(z, x, y, level)))) return true;
  }
  return false;
}

/** Boxes hold all that a node draws: its own heights, those it comes from, and its seams'. */
function measure(s: SceneState, node: MercNode, exag: number): void {
  const { z, x, y, rect, boxObj, hSrc, pSrc } = node;
  s.boxFor(z, x, y, exag, boxObj);
  const low = Math.min(hSrc.zmin, pSrc?.zmin ?? Infinity, node.seamMin);
  const high = Math.max(hSrc.zmax, pSrc?.zmax ?? -Infinity, node.seamMax);
  boxObj.min.y = Math.min(boxObj.min.y, (low - (SKIRT_STEPS * rect[2]) / SEG) * exag - 1);
  boxObj.max.y = Math.max(boxObj.max.y, high * exag + 1);
}

/** The most that is seen of a metre upward: nothing of it from straight above. */
function uprightOf({ min, max }: Box3, { x, y, z }: Vector3): number {
  const acrossM = Math.hypot(Math.max(x - min.x, max.x - x), Math.max(z - min.z, max.z - z));
  return acrossM / Math.hypot(acrossM, Math.max(0, y - max.y));
}

/** Shows what is in view, each node with as few triangles as nobody can tell from all of them. */
function cull(s: SceneState, { camera, viewH, exag }: Look): void {
  const mayBeOffPx = MAY_BE_OFF_PX[s.shot ? 'shot' : 'page'];
  const pxOfMetre = pxPerM(camera, viewH) * Math.max(exag, LEAST_EXAG);
  s.inViewCount = 0;
  const hasBoxes = s.boxesOf?.exag === exag && s.boxesOf.boundsRev === s.boundsRev;
  if (!hasBoxes) s.boxesOf = { exag, boundsRev: s.boundsRev };
  // Avalanche terrain alone is not read before somebody sees it.
  const readsWhenSeen = wantsAvalanche(s);
  for (const node of s.drawn.values()) {
    const { mesh, boxObj } = node;
    if (!hasBoxes) measure(s, node, exag);
    const isVisible = frustum.intersectsBox(boxObj);
    if (readsWhenSeen && isVisible && !mesh.visible) node._needsFieldSync = true;
    mesh.visible = isVisible;
    if (!isVisible) continue;
    s.inViewCount++;
    const dist = Math.max(1, distanceTo(boxObj, camera.position));
    const mostM = (mayBeOffPx * dist) / (pxOfMetre * uprightOf(boxObj, camera.position));
    const isFit = mesh.mayBeOffM <= mostM && mesh.mayBeOffM >= mostM / 2;
    // In steps that each node takes at a distance of its own: new triangles for all at once would hold up a frame.
    if (!isFit) mesh.mayBeOffM = 2 ** (Math.floor(2 * Math.log2(mostM)) / 2);
  }
  if (readsWhenSeen) awaitTerrain(s);
}
