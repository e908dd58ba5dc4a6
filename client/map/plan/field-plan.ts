// The field plan: which cells the range holds, with which heights and which of the day's snow. It runs in
// passes that may overlap; what an older one still brings is dropped.
import { Box3 } from 'three';
import { afterQuiet } from '../../core/after-quiet.ts';
import { isDepth } from '../../core/map-layers.ts';
import { sched } from '../../core/net/downloads.ts';
import { windowSize } from '../../core/window-size.ts';
import { OV_SHOW_D } from '../../geo/view-ramps.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import {
  boxOf,
  FAR_MAP_TEXEL_PX,
  frustumOf,
  pxPerM,
  SSE_PX,
  texelPx,
} from '../../merc/cut/screen-size.ts';
import type { DayIndexes } from '../app-state.ts';
import type { PlannedView } from '../camera/flight.ts';
import { savingsOff } from '../loop/perf-off.ts';
import type { MapContext } from '../map-context.ts';
import type { PlanParameters } from '../map-handle.ts';
import type { RevealGate } from '../scene/terrain-scene.ts';
import {
  type Asked,
  askForCells,
  COARSE_TEXEL_M,
  type MeasuredView,
  needHeights,
  type PassCell,
} from './cell-work.ts';
import { missingSnow, readDay, unreadCells } from './day-indexes.ts';
import { createGroundHit } from './ground-hit.ts';
import { inSlices } from './in-slices.ts';
import {
  cellsInViews,
  inLoadOrder,
  type ListedCell,
  type ListingView,
  listCells,
} from './plan-cells.ts';
import { FAR_D, flatParams, lodParams } from './plan-parameters.ts';
import { viewCamera } from './view-camera.ts';

/** After the last change of the drawn ground, lines and marks are laid on it anew. */
const SURFACE_REDRAPE_MS = 400;
const LONGEST_RETRY_MS = 60_000;
const FRAME_MS = 16;
/** About the width of a cell: what a hand on the flat map brings into view next. */
const BESIDE_SCREEN_M = 8000;

type PlanShare = Pick<
  MapContext,
  | 'lodParams'
  | 'lodFor'
  | 'farDetailFor'
  | 'updateLOD'
  | 'isPlanning'
  | 'cellsOf'
  | 'mercPreload'
  | 'scheduleSurfaceRedrape'
  | 'groundHit'
>;

/** What the plan asks of the rest of the map. */
export type PlanContext = Pick<
  MapContext,
  | 'env'
  | 'camera'
  | 'controls'
  | 'canvas'
  | 'viewDistance'
  | 'fly'
  | 'flyViews'
  | 'camMoving'
  | 'armRestPass'
  | 'poke'
  | 'ovShowing'
  | 'ovL1Pass'
  | 'reliefFade'
  | 'resortQueue'
  | 'redrapeLines'
>;

interface PassView extends PlannedView {
  readonly P: PlanParameters;
  readonly isAhead: boolean;
}

interface PlanView extends MeasuredView {
  /** Ground without a forecast is measured too. */
  readonly withFill: boolean;
}

export function createFieldPlan(ctx: PlanContext): PlanShare {
  const { env } = ctx;
  const { S, QUALITY, runtime, uploads, splash } = env;
  const keepsWideRadius = savingsOff(env.q).has('radius');
  const box = new Box3();
  let isRetryArmed = false;
  let plannings = 0;
  let wasOffline = false;
  const redrapeLater = afterQuiet(runtime, SURFACE_REDRAPE_MS, () => {
    ctx.redrapeLines();
    env.redrapeOverlays();
    ctx.poke();
  });

  const lodFor: PlanShare['lodFor'] = (d, first) => {
    const wide = lodParams(d, first, QUALITY);
    // A flight may tilt the camera on its way, but not far out.
    const isWide = (ctx.fly && !wide.far) || keepsWideRadius;
    return isWide ? wide : flatParams(wide, d, ctx.camera);
  };

  const farDetailFor: PlanShare['farDetailFor'] = (d, first = false) =>
    !first && d >= FAR_D && !env.lowPerf() && QUALITY.tier !== 'low';

  const mercPreload: PlanShare['mercPreload'] = (view) => {
    const { merc, ts, exag } = S;
    if (!merc || !ts) return;
    const camera = viewCamera(view, ctx.camera);
    const withPictures = env.season.mode !== 'topo';
    sched.gather(() =>
      merc.preload(camera, windowSize()[1], exag, ts.shared.fogFar.value, withPictures),
    );
  };

  /** The overview's relief needs no cells, so a view that shows it, or soon will, plans none. */
  function viewsToPlan(d: number, first: boolean, ahead: readonly PlannedView[]): PassView[] {
    const { ov } = S;
    const hasOverview = ov !== null && !ov.failed && (ov.terrain.ready || ov.loadP !== null);
    const { fly } = ctx;
    const isLeaving = fly !== null && !fly.arc && fly.p1.distanceTo(fly.t1) >= OV_SHOW_D;
    if (hasOverview && isLeaving && !first) return [];
    const views: PassView[] = [];
    if (!ctx.ovShowing(d) && !(hasOverview && d >= OV_SHOW_D)) {
      const { camera, controls } = ctx;
      views.push({ cp: camera.position, t: controls.target, P: lodFor(d, first), isAhead: false });
    }
    if (first) return views;
    for (const { cp, t } of ahead) {
      const aheadM = cp.distanceTo(t);
      if (hasOverview && aheadM >= OV_SHOW_D) continue;
      views.push({ cp, t, P: lodFor(aheadM, false), isAhead: true });
    }
    return views;
  }

  const frustumOfView = (view: PassView) =>
    frustumOf(view.isAhead ? viewCamera(view, ctx.camera) : ctx.camera).clone();

  function cellsOfView(view: PassView, store: CellStore): ListingView {
    if (!view.P.flat) return view;
    const frustum = frustumOfView(view);
    const lists = (cid: string) =>
      frustum.intersectsBox(
        boxOf(store.rect(cid), null, S.exag, box).expandByScalar(BESIDE_SCREEN_M),
      );
    return { ...view, lists };
  }

  function measureView(view: PassView, d: number, first: boolean): PlanView {
    const { camera, canvas } = ctx;
    const { P } = view;
    const cp = view.cp.clone(); // the live camera may move on between two slices
    const frustum = frustumOfView(view);
    if (P.far && farDetailFor(d, first)) {
      // The far map is refined down to the pixels that are really drawn.
      const K = pxPerM(camera, canvas.height);
      return { ...view, cp, frustum, K, withFill: false, finePx: FAR_MAP_TEXEL_PX };
    }
    const K = P.screen ? pxPerM(camera, windowSize()[1]) : 0;
    return { ...view, cp, frustum, K, withFill: true, finePx: P.ssePx ?? SSE_PX };
  }

  function measureCell(cell: ListedCell, tile: CellTile, views: readonly PlanView[]): PassCell {
    boxOf(tile.rect, tile.heights, S.exag, box);
    const px = views.map(({ frustum, cp, K, withFill }, view) => {
      const isAsked = K > 0 && cell.distM[view] !== undefined && (withFill || !cell.entry.fill);
      return isAsked ? texelPx(COARSE_TEXEL_M, box, frustum, cp, K) : 0;
    });
    return { entry: cell.entry, distM: cell.distM, px, tile };
  }

  function* planCells(
    store: CellStore,
    listed: Iterable<ListedCell>,
    views: readonly PlanView[],
    ix: DayIndexes,
  ): Generator<void, Asked> {
    const cells: PassCell[] = [];
    for (const cell of listed) {
      cells.push(measureCell(cell, store.tile(cell.entry.cid), views));
      yield;
    }
    return yield* askForCells(env, inLoadOrder(cells), views, ix);
  }

  /** Snow that comes in for a far view is shown together, not as a ring that grows. */
  function gateReveal(d: number, first: boolean, store: CellStore): RevealGate | null {
    const { merc } = S;
    const isFarView = !first && d >= FAR_D;
    if (merc && isFarView && isDepth(S.layer) && store.shared.ovOn.value > 0) {
      return merc.holdReveal();
    }
    if (merc?.reveal) merc.releaseReveal(merc.reveal);
    return null;
  }

  function lodSyncStat(ms: number): void {
    const { lodSync } = S;
    lodSync.n++;
    lodSync.sum += ms;
    lodSync.max = Math.max(lodSync.max, ms);
    lodSync.last = ms;
    if (ms > FRAME_MS) lodSync.over16++;
  }

  /** Asks again for heights that failed and for snow that was missing, also on a map that nobody touches. */
  function retryFailedTiles(withHeights: Iterable<CellTile>, isSnowMissing: boolean): void {
    let failures = 0;
    for (const { failed, wantTier } of withHeights) {
      if (!wantTier) failures = Math.max(failures, failed);
    }
    if ((failures === 0 && !isSnowMissing) || isRetryArmed) return;
    isRetryArmed = true;
    const waitMs = failures ? 1000 * 2 ** failures : LONGEST_RETRY_MS;
    runtime.after(Math.min(LONGEST_RETRY_MS, waitMs), () => {
      isRetryArmed = false;
      void updateLOD();
    });
  }

  /** From far out, one picture of the day stands for all cells. */
  function tellOfPicture(): void {
    const dayError = S.ov?.dayError;
    if (dayError !== undefined) {
      env.updateDayNotice(env.row(), dayError === null, dayError === null ? [] : [dayError]);
    }
    env.updateLegend();
    env.scheduleDumps();
  }

  async function lodPass_(first: boolean, ahead: readonly PlannedView[]): Promise<void> {
    const store = S.ts;
    if (!store || S.dateIdx < 0) return;
    const gen = ++S.lodGen;
    const d = ctx.viewDistance();
    ctx.reliefFade(d);
    ctx.ovL1Pass();
    const views = viewsToPlan(d, first, ahead);
    if (!views.length) {
      if (!ctx.ovShowing(d)) return;
      // What has not come by now would only hold up the pictures that are drawn in its place.
      for (const [cid, { fieldA }] of store.tiles) if (!fieldA) store.drop(cid);
      tellOfPicture();
      return;
    }
    // A hundred requests each: one at a time, or the next frame waits for all of them.
    for (const view of views) if (view.isAhead) runtime.after(0, () => mercPreload(view));
    const listing = views.map((view) => cellsOfView(view, store));
    const listed = cellsInViews(S.cells, listing, (cid) => store.rect(cid));
    for (const cid of store.tiles.keys()) if (!listed.has(cid)) store.drop(cid);
    const { dateGen } = S;
    const { row, base, ix, hasSnow, errors } = await readDay(env, store);
    const isOvertaken = () => gen !== S.lodGen || dateGen !== S.dateGen || store !== S.ts;
    if (isOvertaken()) return;
    S.ix = ix;
    env.updateLegend();
    env.renderAbout();
    /** Answers whether the server lacks any snow that is listed here. */
    const tellOfDay = (): boolean => {
      const { x, z } = ctx.controls.target;
      const unread = unreadCells(store, store.tileAt(x, z), S.offline);
      const missing = missingSnow(env, store, row?.date, [ix.fine, ix.coarse], 'fieldA');
      const isThere = hasSnow && unread.every((cell) => cell.hasSnow) && missing !== 'all';
      // Those of cells that only lack finer snow have it asked for again.
      const cellErrors = unread.map(({ fieldError }) => fieldError);
      env.updateDayNotice(row, isThere, [...errors, ...cellErrors]);
      const ofBase = missingSnow(env, store, base?.date, [ix.pfine, ix.pcoarse], 'fieldB');
      if (base && (ix.pfine || ix.pcoarse)) env.noteFiles(base.date, ofBase === 'all');
      return missing !== 'none' || ofBase !== 'none';
    };
    // Why snow could not be read without a network says nothing once there is one: this pass asks for it again.
    if (wasOffline && !S.offline) for (const tile of store.tiles.values()) tile.fieldError = null;
    wasOffline = S.offline;
    tellOfDay();

    const gate = gateReveal(d, first, store);
    const measured = views.map((view) => measureView(view, d, first));
    const planning = planCells(store, listed.values(), measured, ix);
    plannings++;
    const asked = await inSlices(planning, runtime, () => !isOvertaken(), lodSyncStat).finally(
      () => plannings--,
    );
    if (!asked) return;
    if (first) splash.expectBytes(asked.bytes);
    else if (ctx.camMoving()) ctx.armRestPass();
    ctx.resortQueue();

    await Promise.allSettled(asked.work);
    const isNewest = gen === S.lodGen;
    if (isNewest && gate) S.merc?.releaseReveal(gate);
    ctx.poke();
    if (!isNewest) return;
    const isSnowMissing = tellOfDay();
    ctx.redrapeLines();
    env.redrapeOverlays();
    env.scheduleDumps();
    retryFailedTiles(needHeights(views) ? store.tiles.values() : [], isSnowMissing);
  }

  async function updateLOD(
    first = S.firstPass && !S.isCovered,
    ahead: readonly PlannedView[] = first ? [] : ctx.flyViews(),
  ): Promise<void> {
    // Nothing else may take the link before the first picture, and right after it only the snow of a view that moves on.
    if (S.firstPass && !first) return;
    S.lodBusy++;
    try {
      await lodPass_(first, ahead);
    } finally {
      S.lodBusy--;
      env.scheduleDepthScale(); // also after a pass that was overtaken: the scale waits for the last one
    }
    if (S.lodBusy > 0 || ctx.camMoving()) return;
    env.mapOv.cutNow();
    env.onAvyIdleKick?.();
    if (uploads.q.length) ctx.poke();
  }

  return {
    ...createGroundHit(ctx),
    lodParams: (d, first) => lodParams(d, first, QUALITY),
    lodFor,
    farDetailFor,
    updateLOD,
    mercPreload,

    get isPlanning() {
      return plannings > 0;
    },

    cellsOf(region) {
      const { ts, terrainIndex } = S;
      return ts && terrainIndex ? listCells(terrainIndex, region, (cid) => ts.centre(cid)) : [];
    },

    scheduleSurfaceRedrape() {
      S.ts?.changed();
      redrapeLater();
    },
  };
}
