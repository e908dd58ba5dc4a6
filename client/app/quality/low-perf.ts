// Low performance mode: the device's remembered choice to draw cheaply. The map switches it on when it
// struggles; only the reader switches it off.
import { t } from '../../core/language/i18n.ts';
import type { TextStore } from '../../core/runtime.ts';
import { createFrameWatch, type FrameWatch } from '../../map/governors/frame-watch.ts';
import { cappedRatio } from '../../map/loop/drawing-buffer.ts';
import type { MapHandle } from '../../map/map-handle.ts';
import type { ShellContext } from '../shell-context.ts';

const KEY = 'brelkan.lowperf';
const TOLD_KEY = 'brelkan.lowperf.told';
const TOAST_MS = 6000;

/** Whether the page starts in the mode: antialiasing is decided only then. */
export const startsLowPerf = (local: Pick<TextStore, 'read'>): boolean => local.read(KEY) === '1';

type Page = Pick<Window, 'devicePixelRatio' | 'innerWidth' | 'innerHeight' | 'dispatchEvent'> & {
  readonly document: Pick<Document, 'visibilityState' | 'addEventListener'>;
};

export interface LowPerf {
  lowPerf(): boolean;
  /** `auto`: by the map, not by the reader. */
  setLowPerf(on: boolean, options?: { auto?: boolean }): void;
  readonly frameWatch: FrameWatch;
}

/** Made before the map, which asks `lowPerf` while it is built. */
export function createLowPerf(
  ctx: Pick<ShellContext, '$' | 'QUALITY' | 'runtime' | 'env' | 'neighbours'> & {
    readonly map: Pick<MapHandle, 'applyLowPerf' | 'updateLOD' | 'poke'>;
  },
  page: Page = window,
): LowPerf {
  const { $, QUALITY, runtime } = ctx;
  const { local } = runtime;
  let isOn = startsLowPerf(local);
  let hasRefused = false;

  const frameWatch = createFrameWatch({
    clock: runtime,
    armed: !isOn,
    doc: page.document,
    // Not within the frame that tripped it: to change the canvas' size wipes what has just been drawn.
    onTrip: () =>
      runtime.after(0, () => {
        if (!isOn && !hasRefused) setLowPerf(true, { auto: true });
      }),
  });

  function paintLowPerf(): void {
    $('lowPerfShow').ariaChecked = String(isOn);
  }

  function tellOnce(): void {
    const wasTold = local.read(TOLD_KEY) === '1';
    local.write(TOLD_KEY, '1');
    if (!wasTold) ctx.env.toast(t('Low performance mode on. Undo it in the Menu.'), TOAST_MS);
  }

  function setLowPerf(on: boolean, { auto = false } = {}): void {
    isOn = on;
    local.write(KEY, on ? '1' : '0');
    // The window may have moved to another screen since the start.
    QUALITY.pixelRatio = cappedRatio({
      ...QUALITY,
      lowPerf: on,
      devicePixelRatio: page.devicePixelRatio,
      width: page.innerWidth,
      height: page.innerHeight,
    });
    const { map } = ctx;
    map.applyLowPerf(on);
    page.dispatchEvent(new Event(on ? 'lg-degrade' : 'lg-restore'));
    if (on) frameWatch.disarm();
    else if (!auto) hasRefused = true;
    paintLowPerf();
    ctx.neighbours.avalanche.syncAvyIdleState();
    void map.updateLOD();
    map.poke();
    if (auto) tellOnce();
  }

  paintLowPerf();
  return { lowPerf: () => isOn, setLowPerf, frameWatch };
}
