// Reads what the whole range is drawn with from far out: its relief, the day's snow on it, and the globe.
// Nothing is read before somebody asks.
import type { Frustum } from 'three';
import { afterQuiet } from '../../core/after-quiet.ts';
import { isChange } from '../../core/map-layers.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { MapDays } from '../../map/env.ts';
import { isBeyondGround } from '../../map/gestures/range-ground.ts';
import { viewCamera } from '../../map/plan/view-camera.ts';
import type { Overview } from '../../map/ports/overview.ts';
import { frustumOf } from '../../merc/cut/screen-size.ts';
import type { RangeCommands, ShellContext } from '../shell-context.ts';

export type OverviewLoad = Pick<MapDays, 'ovEnabled' | 'ovLoad'> &
  Pick<RangeCommands, 'ovDay' | 'ovBase'>;

/** Until what could not be read is asked for again. */
const AGAIN_MS = 60_000;

export function createOverviewLoad(ctx: ShellContext): OverviewLoad {
  const { S, env, map, runtime } = ctx;
  const readLater = afterQuiet(runtime, AGAIN_MS, () => void ovLoad());

  /** The range is drawn without a picture that fails. */
  function draws(drawing: Promise<boolean>): Promise<boolean> {
    return drawing.catch(() => {
      readLater();
      return false;
    });
  }

  /** The first picture waits for nothing that lies beside the range, unless the visit opens there. */
  function isOpening(): boolean {
    const { x, z } = map.target();
    return S.isCovered && (S.ovLanding || !isBeyondGround(S, x, z));
  }

  function shownView(): Frustum {
    const { camera, controls } = map;
    return frustumOf(viewCamera({ cp: camera.position, t: controls.target }, camera));
  }

  async function loadRelief({ terrain }: Overview, view?: Frustum): Promise<boolean> {
    try {
      await terrain.load((bytes) => env.splash.expectBytes(bytes), view);
      return true;
    } catch (error) {
      console.warn('overview: the relief is not available', error);
      return false;
    }
  }

  /** Without its picture the Earth stays plain, until the overview is asked for again. */
  function loadGlobe(): Promise<boolean> | null {
    if (S.globe) {
      S.globeP ??= draws(S.globe.load()).then((isThere) => {
        if (!isThere) S.globeP = null;
        env.renderAbout();
        return isThere;
      });
    }
    return S.globeP;
  }

  async function loadGround(ov: Overview, isPart: boolean): Promise<boolean> {
    if (isPart || ov.terrain.ready) {
      const isSeen = await loadRelief(ov, shownView());
      if (isPart) return isSeen;
      // Whoever looks beyond the relief of an opening view sees the Earth there first.
      await loadGlobe();
      return loadRelief(ov);
    }
    const [isReady] = await Promise.all([loadRelief(ov), loadGlobe()]);
    return isReady;
  }

  async function loadAll(ov: Overview): Promise<boolean> {
    const isPart = isOpening();
    const [isReady] = await Promise.all([loadGround(ov, isPart), ovDay()]);
    ov.failed = !isReady;
    if (!isReady || isPart) ov.loadP = null;
    if (!isReady) {
      void map.updateLOD(); // the ground near by has to do
      readLater();
    } else if (ov === S.ov) ctx.syncOverviewTerrain();
    return isReady;
  }

  async function show(ov: Overview, drawing: Promise<boolean>): Promise<boolean> {
    ov.coming = (ov.coming ?? 0) + 1;
    const hasDrawn = await draws(drawing);
    ov.coming--;
    env.scheduleDepthScale();
    if (hasDrawn) map.poke();
    return hasDrawn;
  }

  const besides = (ov: Overview) => (isOpening() ? [] : ov.images2);

  async function ovDay(): Promise<boolean> {
    const { ov } = S;
    const row = env.row();
    if (!ov?.wanted || !row) return false;
    for (const other of besides(ov)) void show(ov, other.setDay(row.overview, row.date));
    ov.dayError = undefined;
    let failure: unknown;
    const drawing = ov.image.setDay(row.overview, row.date).catch((error: unknown) => {
      failure = error;
      return false;
    });
    const showing = show(ov, drawing);
    ovBase();
    const hasDrawn = await showing;
    if (ov !== S.ov || env.row() !== row) return hasDrawn;
    ov.dayError = hasDrawn ? null : failure;
    if (hasDrawn) env.updateLegend();
    // It tells what is missing of what is drawn.
    if (map.ovShowing()) void map.updateLOD();
    return hasDrawn;
  }

  /** A change is drawn from exactly its own window, or not at all. */
  function ovBase(): void {
    const { ov } = S;
    if (!ov?.wanted) return;
    const base = isChange(S.layer) ? env.prevRowOf() : null;
    const path = base?.overview ?? null;
    for (const other of besides(ov)) void show(ov, other.setBase(path));
    void show(ov, ov.image.setBase(path));
    env.updateLegend();
  }

  async function ovLoad(): Promise<boolean> {
    const { ov } = S;
    if (!ov) return false;
    ov.wanted = true;
    if (ov.loadP) {
      void ovDay();
      if (!isOpening()) void loadGlobe();
    } else ov.loadP = loadAll(ov);
    return ov.loadP;
  }

  // What is there already is not read again.
  whenOnline(() => {
    if (S.ov?.wanted) void ovLoad();
  });

  return {
    ovEnabled() {
      const asked = ctx.q.get('overview');
      return asked === '1' || (asked !== '0' && !ctx.QUALITY.phone);
    },

    ovLoad,
    ovDay,
    ovBase,
  };
}
