// What a mouse, a pen or a finger reads off the panel. A mouse reads where it hovers; a finger holds a time
// until it is put down elsewhere.
import type { ChartId } from './layout.ts';
import { PAD_L } from './layout.ts';
import { type Hover, type Painted, showSunTip, showTip } from './tips.ts';

export interface PointerOptions {
  /** Null while there are no charts. */
  painted(): Painted | null;
  /**
   * Told the day and its minutes from 0 to 1440, and null once the pointer has left.
   */
  onPreview?: ((iso: string | null, minutes?: number) => void) | undefined;
}

export interface PanelPointers {
  /** The panel was painted anew. */
  restore(): void;
  /** It shows another place. */
  forget(): void;
  toggleSun(day: number): void;
}

const DAY_MIN = 1440;
/** Keeps a place at the very end in the last day. */
const HAIR = 1e-6;

export const partOf = <Kind extends HTMLElement>(target: EventTarget | null, selector: string) =>
  (target as Element | null)?.closest<Kind>(selector) ?? null;

/**
 * -1 stands for no chip, the same value by which `sunDay` says that no sun tip is open. The two
 * can therefore be compared directly.
 */
function sunOf(target: EventTarget | null): number {
  const chip = partOf(target, '[data-sun]');
  return chip ? Number(chip.dataset.sun) : -1;
}

/**
 * Adds its listeners to `root` without a way to remove them, so call it once for each root. A
 * second call would handle each event twice, and a toggle would undo itself.
 */
export function followPointers(
  root: HTMLElement,
  { painted, onPreview }: PointerOptions,
): PanelPointers {
  let hover: Hover | null = null;
  let isHeld = false;
  let sunDay = -1;

  function move(to: Hover | null): void {
    // Kept even while there are no charts, so that `restore` can show it once they are painted.
    hover = to;
    const now = painted();
    if (now) showTip(root, now, hover);
  }

  function endHover(): void {
    isHeld = false;
    move(null);
  }

  function showSun(day: number): void {
    sunDay = day;
    const now = painted();
    if (now) showSunTip(root, now.layout, day);
  }

  const toggleSun = (day: number) => showSun(sunDay === day ? -1 : day);

  // A place in days from the left edge of the first one: 96 pixels into columns of 64 give 1.5. It
  // may lie outside the days, so callers limit it.
  const axisX = ({ clientX }: PointerEvent, plots: HTMLElement, { layout }: Painted) =>
    (clientX - plots.getBoundingClientRect().left - PAD_L) / layout.dw;

  function follow(event: PointerEvent, plots: HTMLElement, now: Painted): void {
    // Stays below `nD`, because charts round the place down to find their day: of five days the
    // last index must be 4, not 5.
    const x = Math.min(now.layout.nD - HAIR, Math.max(0, axisX(event, plots, now)));
    // A finger's moves all go to the element that it pressed.
    const under = document.elementFromPoint(event.clientX, event.clientY);
    const chart = partOf(under, '[data-chart]')?.dataset.chart as ChartId | undefined;
    // Between two charts the last one read stays chosen.
    move({ x, chart: chart ?? hover?.chart ?? null });
  }

  root.addEventListener('pointerdown', (event) => {
    const now = painted();
    if (!now) return;
    const sun = sunOf(event.target);
    const isMouse = event.pointerType === 'mouse';
    // A mouse opens the sun tip by hovering, so just a finger or a pen toggles it by pressing.
    if (sun >= 0 && !isMouse) {
      toggleSun(sun);
      endHover();
      return;
    }
    showSun(-1);
    if (isMouse) return;
    const plots = partOf<HTMLElement>(event.target, '.wx-plots');
    isHeld = plots !== null;
    if (plots) follow(event, plots, now);
    else endHover();
  });

  root.addEventListener('pointermove', (event) => {
    const now = painted();
    const plots = partOf<HTMLElement>(event.target, '.wx-plots');
    if (!now || !plots) return;
    // A mouse reads without a press; the others must have gone down on the plots first.
    if (event.pointerType === 'mouse' || isHeld) follow(event, plots, now);
    if (event.pointerType === 'touch' || isHeld) return;
    const { days, nD } = now.layout;
    const x = axisX(event, plots, now);
    const day = Math.min(nD - 1, Math.max(0, Math.floor(x)));
    // At place 2.25 this tells day 2 and 360 minutes. Left of the first day it tells minute 0,
    // right of the last one minute 1440.
    onPreview?.(days[day].iso, Math.min(DAY_MIN, Math.max(0, (x - day) * DAY_MIN)));
  });

  // The browser has taken the finger for a scroll.
  root.addEventListener('pointercancel', () => {
    showSun(-1);
    endHover();
  });

  root.addEventListener('pointerleave', ({ pointerType }) => {
    // Lifting a finger also counts as leaving, and what it reads has to stay.
    if (pointerType === 'touch') return;
    if (pointerType === 'mouse') showSun(-1);
    onPreview?.(null);
    if (!isHeld) endHover();
  });

  root.addEventListener('pointerover', (event) => {
    if (event.pointerType !== 'mouse' || !painted()) return;
    const sun = sunOf(event.target);
    // Acts only where the mouse enters or leaves a chip. Otherwise any move between other elements
    // would close a tip that was opened through `toggleSun`.
    if (sun !== sunDay && (sun >= 0 || sunOf(event.relatedTarget) >= 0)) showSun(sun);
  });

  root.addEventListener('pointerup', (event) => {
    // Keeps listeners further up the page from taking the end of a reading for a press of their
    // own.
    if (partOf(event.target, '.wx-plots')) event.stopPropagation();
  });

  return {
    toggleSun,
    restore() {
      showSun(sunDay);
      move(hover);
    },
    // Clears the state without painting; the next `restore` then shows neither tip.
    forget() {
      sunDay = -1;
      hover = null;
      isHeld = false;
    },
  };
}
