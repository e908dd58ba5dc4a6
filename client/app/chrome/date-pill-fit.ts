// Phones show both lines of the date pill whole, however small.
import { onFontLoad } from '../../core/font-loads.ts';
import type { ShellContext } from '../shell-context.ts';

const LEAST_FONT_PX = 8;
const MOST_PASSES = 4;

export function createDatePillFit({
  $,
  mqPhone,
  runtime,
}: Pick<ShellContext, '$' | 'mqPhone' | 'runtime'>): void {
  const pill = $('datePill');
  const lines = [...pill.querySelectorAll<HTMLElement>('.big, .small')];
  let fitted = '';
  let cancel: (() => void) | undefined;

  function fitDatePill(): void {
    for (const line of lines) {
      line.style.fontSize = '';
      if (!mqPhone.matches) continue;
      // A text's width does not quite follow its size, so it takes a few passes.
      for (let pass = 0; pass < MOST_PASSES; pass++) {
        const { clientWidth, scrollWidth } = line;
        const sizePx = Number.parseFloat(getComputedStyle(line).fontSize);
        if (!clientWidth || scrollWidth <= clientWidth + 0.5 || sizePx <= LEAST_FONT_PX) break;
        const fitting = (sizePx * clientWidth) / scrollWidth - 0.2;
        line.style.fontSize = `${Math.max(LEAST_FONT_PX, fitting).toFixed(1)}px`;
      }
    }
  }

  /** All hours of the clock are as wide: while the sun is dragged, nothing is measured. */
  function fitWords(): void {
    const words = lines.map((line) => line.textContent?.replace(/\d\d:\d\d/, '')).join('\n');
    if (words === fitted) return;
    fitted = words;
    fitDatePill();
  }

  // Day, clock and warnings are written by several.
  new MutationObserver(fitWords).observe(pill, {
    childList: true,
    characterData: true,
    subtree: true,
  });
  function fitSoon(): void {
    cancel?.();
    cancel = runtime.nextFrame(fitDatePill);
  }
  // It has no width behind the loading screen, and less beside a panel.
  new ResizeObserver(fitSoon).observe(pill);
  onFontLoad(fitSoon);
}
