// The slider of a cover's opacity: its track shows the cover's colours, and a drag rests at quarters.
import { number } from '../../core/language/i18n.ts';
import type { TerrainCover } from '../../core/map-layers.ts';
import { COVER_SWATCHES } from '../../shading/ramps.ts';

const DETENTS = [0, 25, 50, 75, 100];
/**
 * Percent to either side, ends included: 23 to 27 rest at 25, while 28 stays 28.
 */
const REACH = 2;
const TICK_MS = 5;

const opacityRamp = (terrain: TerrainCover): string =>
  terrain === 'off' ? 'linear-gradient(#fff, #fff)' : COVER_SWATCHES[terrain]();

export function paintOpacitySlider(
  input: HTMLInputElement,
  percent: number,
  terrain: TerrainCover,
): void {
  const text = number(percent / 100, { style: 'percent' });
  const track = input.closest<HTMLElement>('.opsl');
  track?.style.setProperty('--swatch', opacityRamp(terrain));
  track?.style.setProperty('--at', String(percent / 100));
  const thumb = track?.querySelector('.opsl-thumb');
  if (thumb) thumb.textContent = text;
  input.value = String(percent);
  input.ariaValueText = text;
}

/** `settled`: the slider was let go, or a key moved it. */
export function wireOpacitySlider(
  input: HTMLInputElement,
  { set, settled }: { set(percent: number): void; settled(): void },
): void {
  // Values snap during a pointer's drag alone; keys must be able to step through 24 or 26 without
  // being pulled back to 25.
  let isDragging = false;
  let last: number | undefined;
  const detentAt = (value: number) => DETENTS.find((each) => Math.abs(each - value) <= REACH);

  input.addEventListener('pointerdown', () => {
    isDragging = true;
    // A drag that starts on a quarter counts as already there: from 50, a move to 51 snaps back to
    // 50 without a buzz.
    last = DETENTS.find((each) => each === Number(input.value));
  });
  // Listened for on the window, as the pointer can be let go away from the slider.
  for (const type of ['pointerup', 'pointercancel']) {
    window.addEventListener(
      type,
      () => {
        isDragging = false;
        last = undefined;
      },
      { capture: true },
    );
  }
  input.addEventListener('input', () => {
    let value = Number(input.value);
    if (isDragging) {
      const detent = detentAt(value);
      // Compared with undefined because 0 is a detent too.
      if (detent !== undefined) {
        value = detent;
        input.value = String(detent);
        if (detent !== last) navigator.vibrate?.(TICK_MS);
      }
      // Cleared between quarters, so coming back to the same one buzzes again.
      last = detent;
    }
    set(value);
  });
  input.addEventListener('change', settled);
}
