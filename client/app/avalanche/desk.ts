// All that runs once somebody has asked for the avalanche layer: the layer itself, far ground, work ahead
// of need, and the clock that turns morning into afternoon.

import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { FarPainting } from '../../avalanche/far/far-painting.ts';
import { sendNews } from '../../avalanche/far/far-texture.ts';
import {
  AvyIdleExtender,
  DESKTOP_IDLE_MAX_BYTES,
  PHONE_IDLE_MAX_BYTES,
} from '../../avalanche/idle/extender.ts';
import { AvyLayer } from '../../avalanche/layer.ts';
import { language } from '../../core/language/i18n.ts';
import { sched } from '../../core/net/downloads.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type {
  AvalancheHover,
  AvalancheLegend,
  SpotDanger,
  SpotGround,
} from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import { AvyOverview } from './avy-overview.ts';
import { awaitColours } from './await-colours.ts';
import { avalancheCard, avalancheCardModel, avalancheParts } from './cards.ts';
import { halfChoices } from './half-choices.ts';
import { createInView } from './in-view.ts';
import { avalancheLegend } from './issue-words.ts';
import { createSlopesAbove } from './slopes-above.ts';

/** How soon the legend follows a camera that has come to rest. */
const LOOK_MS = 500;
const PHONE_TEXTURE = 2048;
const TEXTURE = 4096;

export interface AvalancheDesk {
  readonly overview: AvyOverview;
  legend(): AvalancheLegend;
  show(): void;
  hide(): void;
  syncIdle(): void;
  readonly idleWork: Pick<AvyIdleExtender, 'onInput' | 'onCameraMove' | 'kick'>;
  /** Somebody has picked a place. */
  lookAtPlace(): void;
  /** Has computed what the place needs, while another layer is shown too. */
  spotCard(hit: GroundHit, ground: SpotGround | null): SpotDanger;
  hover(hit: GroundHit, ground: SpotGround | null): AvalancheHover | null;
}

export function createDesk(ctx: ShellContext, bulletin: ShownBulletin): AvalancheDesk {
  const { S, env, runtime, map, news, neighbours } = ctx;
  const { uploads } = env;
  let isDue = false;
  let hasRegions = false;
  let stopLooking: (() => void) | undefined;

  /** News come in bursts: those who show them look once. */
  function onData(): void {
    if (isDue) return;
    isDue = true;
    runtime.after(0, () => {
      isDue = false;
      far.repaint();
      if (layer.ids && !hasRegions) {
        hasRegions = true;
        // Cells that asked for their regions before a failure ended have to ask again.
        if (S.terrain === 'avalanche') void map.updateLOD();
      }
      neighbours.spot.refreshReadout();
      if (S.terrain === 'avalanche') env.updateLegend();
    });
  }

  const layer = new AvyLayer({
    days: bulletin.days,
    base: new URL(ctx.roots.AVALANCHE, document.baseURI).href,
    coverage: ctx.roots.COVERAGE && new URL(ctx.roots.COVERAGE, document.baseURI).href,
    spawn: () =>
      new Worker(new URL('../../avalanche/worker/avalanche-worker.ts', import.meta.url), {
        type: 'module',
      }),
    upload: (texture, priority, alive) => uploads.add(texture, null, alive, priority),
    onChange: map.poke,
    onData,
    nowMs: runtime.nowMs,
    setTimer: (callback, ms) => runtime.after(ms, callback),
    lang: language,
  });
  const far = new FarPainting({
    layer,
    maxW: ctx.QUALITY.phone ? PHONE_TEXTURE : TEXTURE,
    upload: (piece) => uploads.prepare(() => sendNews(map.renderer, piece())),
    after: runtime.after,
    onChange: map.poke,
  });
  map.canvas.addEventListener('webglcontextrestored', () => far.resetGL());
  const inView = createInView(ctx, layer, far);
  const extender = new AvyIdleExtender({
    enabled: false,
    maxBytes: ctx.QUALITY.phone ? PHONE_IDLE_MAX_BYTES : DESKTOP_IDLE_MAX_BYTES,
    isCameraBusy: map.camMoving,
    isQueueBusy: () => sched.hasForegroundWork() || uploads.hasForeground(),
    usedBytes: () => S.merc?.avyIdleBytes() ?? 0,
    collectCandidates: () =>
      S.merc?.collectAvyIdleCandidates({
        camPos: map.camera.position,
        target: map.controls.target,
      }) ?? [],
    onPauseChange: (isPaused) => layer.setIdlePaused(isPaused),
  });

  const place = { S, layer, bulletin };
  const slopesAbove = createSlopesAbove(ctx, bulletin, () => neighbours.spot.refreshReadout());
  // The outlines tell which region holds a point.
  bulletin.listen(() => {
    if (layer.days.state.loading) awaitColours(ctx);
    onData();
  });

  function bind(): void {
    if (!S.ts || !S.frame) return;
    S.ts.setAvalanche(layer);
    far.bind(S.ts.shared, S.frame);
  }

  function syncIdle(): void {
    const isFree = !env.lowPerf() && !env.QUALITY.slowNet && map.thermalTier === 0;
    extender.setEnabled(S.terrain === 'avalanche' && isFree);
  }

  function keepLooking(): void {
    if (!document.hidden && inView.look()) env.updateLegend();
    stopLooking = runtime.after(LOOK_MS, keepLooking);
  }

  S.avy = layer;
  bind();
  news.range.on('dangerMap', bind);

  return {
    overview: new AvyOverview(ctx, layer, far),
    syncIdle,
    idleWork: extender,

    legend: () =>
      avalancheLegend(layer, {
        regions: inView.regions,
        scales: inView.scales,
        areMixed: inView.areMixed,
        isPainted: inView.isPainted,
        halves: halfChoices(layer, inView.regions, bulletin.showHalf),
      }),

    show() {
      bulletin.refresh();
      far.show(true);
      stopLooking?.();
      keepLooking();
      syncIdle();
      env.updateLegend();
      void map.updateLOD();
    },

    hide() {
      stopLooking?.();
      far.show(false);
      syncIdle();
    },

    lookAtPlace() {
      bulletin.refresh();
    },

    spotCard(hit, ground) {
      // Also when finer ground has taken the place of what was computed.
      S.merc?.ensureAvalancheAt(hit.x, hit.z, () => neighbours.spot.refreshReadout());
      const model = avalancheCardModel(place, hit, 'card', ground);
      const isAsked = S.terrain === 'avalanche' || !model.isQuiet;
      if (!isAsked) return { head: '', body: '' };
      const { vuror } = model;
      return avalancheParts({ ...model, vuror: vuror && { ...vuror, above: slopesAbove(hit) } });
    },

    hover(hit, ground) {
      if (!S.ts) return null;
      const model = avalancheCardModel(place, hit, 'hover', ground);
      return {
        card: avalancheCard(model, 'hover'),
        bar: Number.isNaN(model.bar) ? null : model.bar,
      };
    },
  };
}
