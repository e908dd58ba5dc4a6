// A button that steps once at a press, and runs while it is held.
import type { Clock } from '../../core/runtime.ts';

const FIRST_MS = 450;
const REPEAT_MS = 110;
const FAST_MS = 40;
const FAST_AFTER_MS = 1500;

/** `step` must leave the button in the page. */
export function hold(
  button: HTMLElement,
  step: () => void,
  clock: Pick<Clock, 'after' | 'ticksMs'>,
): void {
  let stop = () => {};
  let isPointers = false;

  button.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    isPointers = true;
    stop();
    const startMs = clock.ticksMs();
    const again = () => {
      if (!button.isConnected) return; // no press ends where there is no button
      step();
      const isFast = clock.ticksMs() - startMs > FAST_AFTER_MS;
      stop = clock.after(isFast ? FAST_MS : REPEAT_MS, again);
    };
    step();
    stop = clock.after(FIRST_MS, again);
  });
  for (const end of ['pointerup', 'pointercancel', 'pointerleave'] as const) {
    button.addEventListener(end, () => stop());
  }
  // Keys and screen readers click without a press.
  button.addEventListener('click', ({ detail }) => {
    if (detail === 0 || !isPointers) step();
    isPointers = false;
  });
  button.addEventListener('contextmenu', (event) => event.preventDefault());
}
