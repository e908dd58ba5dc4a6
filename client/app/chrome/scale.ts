// The distance scale above the bar. It writes to the page only when it says something else.
import { windowSize } from '../../core/window-size.ts';
import type { ShellContext } from '../shell-context.ts';
import { scaleBar, scaleWanted } from './scale-bar.ts';

/** Longer than the fade. */
const HIDE_MS = 260;
const LABEL_PX = 58;
const LEAST_PX = 40;

export interface Scale {
  readonly isShown: boolean;
  /** Once a drawn frame; `d` is metres to the look point. Answers whether the map is flat. */
  update(d: number): boolean;
  /** Its room has changed. */
  remeasure(): void;
}

export function createScale(ctx: ShellContext): Scale {
  const { $, runtime } = ctx;
  const box = $('scale');
  const [bar, name] = box.children as unknown as readonly HTMLElement[];
  let isShown = false;
  let cancelHide: (() => void) | undefined;
  let longestPx = 0;
  let written = '';

  function show(on: boolean): void {
    if (on === isShown) return;
    isShown = on;
    cancelHide?.();
    if (on) {
      box.hidden = false;
      void box.offsetWidth; // it fades in from what has been laid out
      box.classList.add('on');
    } else {
      box.classList.remove('on');
      cancelHide = runtime.after(HIDE_MS, () => {
        box.hidden = true;
      });
    }
    ctx.syncLabelRoom();
  }

  function measure(): number {
    const { paddingLeft, paddingRight } = getComputedStyle(box);
    const insets = Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight);
    return Math.max(LEAST_PX, box.clientWidth - insets - LABEL_PX);
  }

  return {
    get isShown() {
      return isShown;
    },
    remeasure() {
      longestPx = 0;
    },
    update(d) {
      const isFlat = scaleWanted(isShown, ctx.map.flatCur, ctx.map.polarAngle(d));
      show(isFlat);
      if (!isFlat) return false;
      const halfFovRad = (ctx.map.cameraFov() * Math.PI) / 360;
      const metresPerPx = (2 * d * Math.tan(halfFovRad)) / windowSize()[1];
      if (!(metresPerPx > 0 && metresPerPx < Infinity)) return true;
      longestPx ||= measure();
      const { px, label } = scaleBar(metresPerPx, longestPx);
      const text = `${label} ${px}`;
      if (text === written) return true;
      written = text;
      bar.style.width = `${px}px`;
      name.textContent = label;
      return true;
    },
  };
}
