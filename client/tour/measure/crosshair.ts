// The mark that a finger aims with, by moving the map under it.
import './crosshair.css';
import { svg } from '../../core/dom.ts';
import type { ScreenPoint } from '../../look/place-in-view.ts';

const RING_AND_TICKS = 'M13 0A13 13 0 1 1-13 0 13 13 0 1 1 13 0M6 0H22M-6 0H-22M0 6V22M0-6V-22';

export interface Crosshair {
  show(on: boolean): void;
  place(at: ScreenPoint): void;
  /** It points at no ground. */
  setStale(on: boolean): void;
}

export function createCrosshair(): Crosshair {
  const el = svg(
    'svg',
    { id: 'measureCross', viewBox: '-24 -24 48 48', 'aria-hidden': 'true' },
    svg('path', { class: 'rim', d: RING_AND_TICKS }),
    svg('path', { class: 'core', d: RING_AND_TICKS }),
    svg('circle', { r: 2.4 }),
  );
  document.getElementById('overMap')!.append(el);
  return {
    show: (on) => el.toggleAttribute('hidden', !on),
    place({ x, y }) {
      el.style.left = `${x}px`;
      el.style.top = `${y}px`;
    },
    setStale: (on) => el.classList.toggle('stale', on),
  };
}
