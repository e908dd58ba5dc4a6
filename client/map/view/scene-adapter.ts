// The map view over the range's terrain scene.
import { Vector3 } from 'three';
import { net } from '../../core/net/net.ts';
import { pxPerM } from '../../merc/cut/screen-size.ts';
import type { ReportContext, ReportOptions } from '../../merc/scene/report.ts';
import { loadReport } from '../../merc/scene.ts';
import type { MapContext } from '../map-context.ts';
import { MAP } from '../scene/map-ramp.ts';
import { createMapView } from './create-map-view.ts';
import type { MapAdapter, SettleOptions } from './mapview.ts';

/**
 * How long settle waits between two looks.
 */
const LOOK_MS = 100;

/** What the coverage report looks at. */
function lodContext(ctx: MapContext): ReportContext {
  // The view's size is in CSS pixels, while mapK is taken from canvas.height, the drawing
  // buffer's, which also grows with the pixel ratio.
  const { camera, controls, canvas, env } = ctx;
  const d = ctx.viewDistance();
  return {
    S: env.S,
    camera,
    target: controls.target,
    viewW: canvas.clientWidth,
    viewH: canvas.clientHeight,
    mapK: pxPerM(camera, canvas.height),
    farDetail: ctx.farDetailFor(d),
    imgOn: d < MAP.d1 && env.season.mode !== 'topo',
    pending: {
      lodPasses: env.S.lodBusy,
      downloads: net.files.size,
      lodTimer: ctx.lodTimer !== null,
      mercPending: env.S.merc?.pendingCount() ?? 0,
    },
  };
}

function isBusy({ env, lodTimer, fly }: MapContext): boolean {
  const { lodBusy, merc } = env.S;
  // On a slow device, what has just changed is planned seconds later, with the next frame.
  const isPlanDue = merc?.group.visible === true && merc.dirty;
  // One reason is enough. They cover different stages, from a planned pass through downloads to
  // what merc still has pending, so leaving one out could let settle count a gap between stages as
  // quiet.
  return (
    lodBusy > 0 ||
    net.userFiles > 0 ||
    lodTimer !== null ||
    fly !== null ||
    env.mapOv.cutting() ||
    isPlanDue ||
    (merc?.pendingCount() ?? 0) > 0
  );
}

/**
 * Looks at the map at intervals until it has been idle for quietMs on end or timeoutMs has passed.
 * It reports in both cases and does not reject on a timeout; `settled` tells the two apart.
 */
async function settle(
  ctx: MapContext,
  { quietMs = 1500, timeoutMs = 90_000, tolPct }: SettleOptions = {},
) {
  const { runtime } = ctx.env;
  const startMs = runtime.ticksMs();
  let nowMs = startMs;
  // Start of the present quiet stretch; null while busy. A map idle from the start still has to
  // stay so for the whole of quietMs.
  let quietFromMs = isBusy(ctx) ? null : startMs;
  while (nowMs - startMs <= timeoutMs && (quietFromMs === null || nowMs - quietFromMs < quietMs)) {
    await new Promise<void>((resolve) => runtime.after(LOOK_MS, resolve));
    nowMs = runtime.ticksMs();
    // Keeps the first quiet moment while the quiet lasts; any busy look throws it away. Quiet at
    // 300 ms, busy at 900 and quiet again at 1000 counts from 1000, so with 1500 ms asked it ends
    // at about 2500.
    quietFromMs = isBusy(ctx) ? null : (quietFromMs ?? nowMs);
  }
  // Loaded only after the wait and awaited before the report is made. nowMs is not read again, so
  // loading time counts neither towards settleMs nor towards the timeout.
  const [{ lodVerdict }] = await Promise.all([import('../../merc/cut/lod.ts'), loadReport()]);
  const report = ctx.env.S.merc?.report(lodContext(ctx)) ?? null;
  const verdict = lodVerdict(report, tolPct);
  const settleMs = Math.round(nowMs - startMs);
  // The report goes in first, so that the fields below win over any of the same name; a null
  // report adds none.
  return {
    ...report,
    settled: nowMs - startMs <= timeoutMs,
    settleMs,
    verdict,
    pass: verdict.pass,
  };
}

function createSceneAdapter(
  ctx: MapContext,
  overlays: ReadonlyMap<string, (data: unknown) => void>,
): MapAdapter {
  const { env } = ctx;
  const { S } = env;
  // Reused by each intersect, which overwrites both before it asks the scene.
  const [origin, direction] = [new Vector3(), new Vector3()];
  const ray = { origin, direction };
  return {
    name: 'merc',

    intersect(from, dir) {
      origin.set(...from);
      direction.set(...dir);
      return S.merc?.intersect(ray, S.exag) ?? null;
    },

    // NaN stands for no ground or no scene here; the view over this adapter turns it into null.
    heightAt: (x, z) => S.merc?.heightAt(x, z) ?? Number.NaN,
    finestHeightAt: (x, z) => S.merc?.finestHeightAt(x, z) ?? Number.NaN,
    finestResAt: (x, z) => S.merc?.finestResAt(x, z) ?? Number.NaN,
    screenRay: (x, y) => ctx.screenRay(x, y),
    toGeo: (x, z) => S.frame?.toGeo(x, z) ?? [Number.NaN, Number.NaN],
    report: (options?: ReportOptions) => S.merc?.report(lodContext(ctx), options) ?? null,
    settle: (options) => settle(ctx, options),
    stats: () => S.merc?.stats() ?? null,

    camera() {
      // Only `d` is renamed, to `dist`; the rest of the pose passes through.
      const { d: dist, ...pose } = ctx.cameraPose();
      return { ...pose, dist };
    },
    setCamera: (pose) => ctx.setCameraPose(pose),
    flyTo: (pose, options) => ctx.flyToPose(pose, options),
    labelScreen: (places) => ctx.labelScreen(places),

    setLayer: (id) => env.setLayer(id),
    setBackground: (mode, options) => env.setBackground(mode, options),
    setDate: (iso, options) => env.setDate(iso, options),
    setExaggeration(factor) {
      // Writes S.exagUser and leaves S.exag alone, which is the one intersect reads, then pokes
      // the loop.
      S.exagUser = factor;
      ctx.poke();
    },
    setOverlay(id, data) {
      // Looked up at each call, so an overlay may register long after the view was made.
      const take = overlays.get(id);
      if (!take) throw new Error(`mapview.setOverlay: no overlay '${id}' takes plain data`);
      take(data);
    },
  };
}

/**
 * The overlay map is shared: registerOverlay fills it and the adapter's setOverlay reads it. A
 * second registration under the same id replaces the first.
 */
export function createView(
  ctx: MapContext,
): Pick<MapContext, 'view' | 'deliverFrame' | 'registerOverlay'> {
  const overlays = new Map<string, (data: unknown) => void>();
  // Splits deliverFrame off, so those who hold the view can subscribe to frames but not send them.
  const { deliverFrame, ...view } = createMapView(createSceneAdapter(ctx, overlays));
  return { view, deliverFrame, registerOverlay: (id, take) => void overlays.set(id, take) };
}
