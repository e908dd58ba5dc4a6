// The small line above the bar that says what is loading, and how fine the ground is where one looks.
import { number, t } from '../../core/language/i18n.ts';
import { isOffline } from '../../core/missing-part.ts';
import type { Net } from '../../core/net/net.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { mercTerrainStatus, roundRes, terrainNote } from '../../ground/readouts/terrain-note.ts';
import type { ShotIndicator } from '../../map/shot/shot-indicator.ts';
import type { ShellContext } from '../shell-context.ts';
import { pillView, terrainLoadingRes } from './pill-text.ts';

/** What loads in less time is not told: the pill would only flash up, and the names below it jump aside. */
const SHORT_MS = 500;
/** A shorter pause is none. */
const HIDE_MS = 400;
const NOTE_MS = 3000;
const LOOK_MS = 500;
/** Coarser ground is no news. */
const COARSEST_M = 31;

export function createPill(
  ctx: ShellContext,
  net: Pick<Net, 'files' | 'bps'>,
  splash: { readonly active: boolean },
) {
  const { $, S, runtime } = ctx;
  const pill = $('pill');
  let isAsked = false;
  let cancelHide: (() => void) | undefined;
  /** Since when something loads, null while nothing does. */
  let busyFromMs: number | null = null;
  let shot: ShotIndicator | null = null;
  let note = '';
  let noteUntilMs = 0;

  /**
   * What is read ahead keeps nobody waiting. Without a network only what is on the device comes: to ask for the rest is
   * no loading.
   */
  const files = () =>
    [...net.files.values()].filter(({ got, silent }) => !silent && (got > 0 || !isOffline(S)));
  const isWaiting = ({ fieldWish, fieldError, hasSnow }: CellTile) =>
    fieldWish && !fieldError && !hasSnow;

  const isSnowMissing = () =>
    S.layer !== 'off' && !ctx.map.ovShowing() && [...(S.ts?.tiles.values() ?? [])].some(isWaiting);

  const isOn = () => pill.classList.contains('on');

  function hide(): void {
    const wasReady = pill.classList.contains('shot-ready');
    const clear = () => {
      busyFromMs = null;
      if (!isOn()) return;
      pill.classList.remove('on', 'note', 'shot-ready');
      ctx.syncLabelRoom();
    };
    cancelHide?.();
    cancelHide = undefined;
    if (wasReady) clear();
    else cancelHide = runtime.after(HIDE_MS, clear);
  }

  function paint(): void {
    isAsked = false;
    const nowMs = runtime.ticksMs();
    const isNews = note !== '' && nowMs < noteUntilMs;
    const view = splash.active
      ? null
      : pillView({
          files: files(),
          note: isNews ? note : '',
          shot,
          bitsPerSecond: isOffline(S) ? undefined : net.bps(),
          isSnowMissing: isSnowMissing(),
          isDetailed: Boolean(ctx.map.fpsMeter),
        });
    if (!view) {
      hide();
      return;
    }
    cancelHide?.();
    cancelHide = undefined;
    const wasOn = isOn();
    if (!wasOn && !shot && view.look === 'busy') {
      if (busyFromMs === null) {
        busyFromMs = nowMs;
        runtime.after(SHORT_MS + 50, pillUpdate);
      }
      if (nowMs - busyFromMs < SHORT_MS) return;
    }
    $('pillText').textContent = view.text;
    pill.classList.add('on');
    pill.classList.toggle('note', view.look === 'note');
    pill.classList.toggle('shot-ready', view.look === 'ready');
    if (!wasOn) ctx.syncLabelRoom();
  }

  function pillUpdate(): void {
    if (isAsked || splash.active) return;
    isAsked = true;
    runtime.nextFrame(paint);
  }

  let last = { drawnM: Number.NaN, pose: '', still: 0 };

  function groundStatus() {
    const { merc } = S;
    if (!merc?.cov || splash.active || ctx.map.ovShowing()) return null;
    const { x, z } = ctx.map.target();
    return mercTerrainStatus({
      drawn: merc.sourceResAt(x, z),
      finest: merc.availableSourceResAt(x, z),
      // To zoom in may bring nothing finer without a network.
      pending: merc.pendingCount() > 0 || isOffline(S),
    });
  }

  /** Tells how fine the ground is once the camera rests and nothing more comes for it. */
  function lookAtGround(): void {
    if (document.hidden || !S.merc || !S.frame || shot) return;
    const { lon, lat, d, az, tilt } = ctx.map.cameraPose();
    const pose = [
      lon.toFixed(6),
      lat.toFixed(6),
      d.toFixed(1),
      az.toFixed(2),
      tilt.toFixed(2),
    ].join();
    const isBusy = ctx.map.camMoving() || ctx.map.lodTimer !== null || S.lodBusy > 0;
    const isStill = pose === last.pose && !isBusy && terrainLoadingRes(files()) === undefined;
    last = { ...last, pose, still: isStill ? last.still + 1 : 0 };
    if (last.still < 2) return;
    const status = groundStatus();
    if (!status || status.pending || !(status.drawn > 0)) return;
    const drawnM = roundRes(status.drawn);
    if (drawnM === last.drawnM) return;
    last = { ...last, drawnM };
    if (status.drawn > COARSEST_M) return;
    // Not all of it has such ground, and the reader may be there.
    const elsewhere = S.merc.finestAnywhere(t('parts of Tirol'));
    note =
      terrainNote({ ...status, elsewhere }, t, (value) =>
        number(value, { maximumFractionDigits: 1 }),
      ) ?? '';
    noteUntilMs = runtime.ticksMs() + NOTE_MS;
    pillUpdate();
    runtime.after(NOTE_MS + 50, pillUpdate);
  }

  (function again() {
    runtime.after(LOOK_MS, () => {
      try {
        lookAtGround();
      } catch {
        // A line of text costs nobody the map.
      }
      again();
    });
  })();

  return {
    pillUpdate,
    onShotState(indicator: ShotIndicator | null): void {
      shot = indicator;
      pillUpdate();
    },
  };
}
