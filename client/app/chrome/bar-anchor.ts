// Fits the bar into the window and tells the styles where it lies: messages, scale and controls stand
// on it.
import { onceAFrame } from '../../core/once-a-frame.ts';
import { isPageCovered } from '../progress/splash.ts';
import type { ShellContext } from '../shell-context.ts';
import { barZoom } from './bar-zoom.ts';
import { dockPx } from './dock.ts';
import type { Scale } from './scale.ts';

const COMPASS_PX = 64;
const MOVING_MS = 450;

export function createBarAnchor(ctx: ShellContext, scale: Pick<Scale, 'remeasure'>) {
  const { $, S, runtime, mqPhone } = ctx;
  const root = document.documentElement;
  const { body } = document;
  const bar = $('bar');
  let cancelMoving: (() => void) | undefined;
  let cancelResting: (() => void) | undefined;

  function fitBar(): void {
    bar.style.zoom = '';
    bar.style.removeProperty('--barZ');
    if (mqPhone.matches) {
      body.classList.toggle('bar-wide', false);
      return;
    }
    const natural = bar.offsetWidth;
    if (!natural) return;
    const docked = body.matches('.dock-l') ? dockPx('--tqL') : 0;
    const compass =
      Number.parseFloat(getComputedStyle(root).getPropertyValue('--cmpS')) || COMPASS_PX;
    const { zoom, isWide } = barZoom({ natural, available: innerWidth - docked, compass });
    if (zoom < 1) {
      const factor = zoom.toFixed(3);
      bar.style.zoom = factor;
      bar.style.setProperty('--barZ', factor);
    }
    body.classList.toggle('bar-wide', isWide);
  }

  function syncBarAnchor(): void {
    if (isPageCovered()) return;
    scale.remeasure();
    fitBar();
    const { left, top, width, height } = bar.getBoundingClientRect();
    if (!width) return; // it comes back to where it was
    // All is read before anything is written, which has the whole page styled anew.
    const middle = left + width / 2 - dockPx('--dockL') / 2;
    const topB = innerHeight - top - dockPx('--dockB');
    const write = (name: string, px: number) => root.style.setProperty(name, `${Math.round(px)}px`);
    write('--barH', height);
    write('--barCx', middle);
    write('--barTopB', topB);
  }

  /** The legend slides away while no layer is on. */
  function syncChromeState(): void {
    const snow = S.layer === 'snow' ? 'depth' : S.layer;
    const { dataset } = body;
    if (dataset.snow === snow && dataset.terrain === S.terrain) return;
    const isFirst = dataset.snow === undefined;
    Object.assign(dataset, { snow, terrain: S.terrain });
    body.classList.toggle('vivid', S.terrain === 'avalanche');
    if (!isFirst) {
      root.classList.add('chrome-moving');
      cancelMoving?.();
      cancelMoving = runtime.after(MOVING_MS, () => root.classList.remove('chrome-moving'));
    }
    syncSoon();
    ctx.syncLabelRoom();
  }

  const syncSoon = onceAFrame(runtime, syncBarAnchor);
  new ResizeObserver(syncBarAnchor).observe(bar);
  window.addEventListener('resize', syncBarAnchor);
  let seen = body.className;
  new MutationObserver(() => {
    // The anchor itself may write the same classes again, which is no change.
    if (body.className === seen) return;
    seen = body.className;
    syncSoon();
    // A docked panel lifts the bar, and the map's names keep above it.
    cancelResting?.();
    cancelResting = runtime.after(MOVING_MS, () => ctx.syncLabelRoom());
  }).observe(body, { attributeFilter: ['class'] });
  // On a slow device it moves later than that.
  body.addEventListener('transitionend', ({ target, propertyName }) => {
    if (target !== body || propertyName !== '--dockB') return;
    ctx.syncLabelRoom();
  });

  return { syncBarAnchor, syncChromeState };
}
