// The desktop's layers menu: four headings that tell what is chosen, each with a flyout that opens by
// hover, tap or keyboard. What lies in the flyouts is others'.
import { h } from '../core/dom.ts';
import { number, t } from '../core/language/i18n.ts';
import type { Clock } from '../core/runtime.ts';
import type { LayerSelector } from '../neighbours/layer-selector.ts';
import { BACKGROUND, SNOW, TERRAIN } from './layer-tables.ts';
import { watchMouse } from './mouse-rest.ts';

/**
 * How long hover waits: to open a first flyout, to pass from an open one to another, and to close
 * after the mouse has left the root.
 */
const OPEN_MS = 55;
const SWITCH_MS = 130;
const CLOSE_MS = 100;

/** CSS pixels: to the window's edge, the least height of a flyout, between rows, around a flyout. */
const MARGIN = 10;
const LEAST_HEIGHT = 44;
const ROW_GAP = 2;
const FLYOUT_GAP = 4;
const ABOVE_BAR = 6;
/** Less than this below a flyout's edge is only its own margin. */
const MORE_PX = 12;

/**
 * The order is a contract: the categories in the page, the texts of summaries and every index `i`
 * below follow it.
 */
const NAMES = ['Snow', 'Terrain', 'Background', 'Goodies'] as const;
const LAST = NAMES.length - 1;

/**
 * What opened the flyout decides what closes it: one opened by hover goes when the mouse leaves,
 * one opened by keyboard when the focus leaves. One opened by touch heeds neither.
 */
type Trigger = 'hover' | 'touch' | 'keyboard';
type Shown = Parameters<LayerSelector['sync']>[0];

interface Group {
  readonly row: HTMLElement;
  readonly heading: HTMLElement;
  readonly flyout: HTMLElement;
}

export interface LayerPopoverOptions {
  readonly clock: Pick<Clock, 'after'>;
  /** The layout of phones. */
  readonly phone: Pick<MediaQueryList, 'matches'>;
  /** The top row and the day bar, which flyouts stay clear of. */
  readonly top: HTMLElement;
  readonly bar: HTMLElement;
}

function summaries({ snow, terrain, background, goodies }: Shown): string[] {
  return [
    t(SNOW[snow]),
    t(TERRAIN[terrain]),
    t(BACKGROUND[background]),
    t('{n} on', { n: number(goodies) }),
  ];
}

type Box = Pick<DOMRect, 'top' | 'left' | 'right' | 'bottom'>;

/** Above or below its row, and how tall at most, for the column to stay between the top row and the
 * window's foot, or the bar where that reaches below the column. Below, if it fits there. `row.right`: of the wider of
 * row and flyout. */
export function flyoutPlace(
  row: Box,
  i: number,
  wantedPx: number,
  { top, bar, windowPx }: { top: Pick<Box, 'bottom'>; bar: Box; windowPx: number },
): { isAbove: boolean; mostPx: number } {
  // The bar limits the column only where it reaches under it; otherwise the window's edge does.
  const footPx = bar.left < row.right ? bar.top : windowPx;
  const rowPx = row.bottom - row.top + ROW_GAP;
  // The other rows need room too: i of them above, LAST − i below. Row 1 from 309 to 349, with the
  // top row ending at 98 and a foot at 700, has 309 − 98 − 42 = 169 above and 700 − 349 − 84 = 267
  // below. If 400 are wanted it still opens below, at most 267 − 16 = 251 tall.
  const above = row.top - top.bottom - rowPx * i;
  const below = footPx - row.bottom - rowPx * (LAST - i);
  const spare = MARGIN + ABOVE_BAR;
  const isAbove = below - spare < wantedPx && above > below;
  return {
    isAbove,
    mostPx: Math.max(LEAST_HEIGHT, Math.floor((isAbove ? above : below) - spare)),
  };
}

export function createLayerSelector(
  root: HTMLElement,
  { clock, phone, top, bar }: LayerPopoverOptions,
): LayerSelector {
  const groups: Group[] = [...root.querySelectorAll<HTMLElement>('.layer-category')].map((row) => {
    const heading = row.querySelector<HTMLElement>('.layer-heading');
    const flyout = row.querySelector<HTMLElement>('.layer-flyout');
    if (!heading || !flyout) throw new Error('a layer category without heading or flyout');
    return { row, heading, flyout };
  });
  // Index of the open group, −1 for none.
  let open = -1;
  let trigger: Trigger | null = null;
  // While true, entering a heading opens nothing; a mouse move inside the root or leaving it ends
  // this.
  let isHoverHeld = false;
  let cancelTimer: (() => void) | undefined;
  let shown: Shown | null = null;

  function stopTimer(): void {
    cancelTimer?.();
    cancelTimer = undefined;
  }

  // There is one timer for opening, switching and closing, so a new wait replaces the one before
  // it.
  function later(ms: number, run: () => void): void {
    stopTimer();
    cancelTimer = clock.after(ms, run);
  }

  function paint(): void {
    // Before the first sync there is nothing to tell, and the headings keep what the page gave
    // them.
    if (!shown) return;
    const texts = summaries(shown);
    groups.forEach(({ heading }, i) => {
      const summary = h('span', '', ` · ${texts[i]}`);
      if (i === LAST && open === LAST) {
        // Hidden by visibility, the summary keeps its width, so the heading does not shrink when
        // its flyout opens.
        summary.style.visibility = 'hidden';
        summary.ariaHidden = 'true';
      }
      const chevron = h('span', 'layer-chevron', '›');
      chevron.ariaHidden = 'true';
      heading.replaceChildren(h('span', '', t(NAMES[i]), summary), chevron);
    });
  }

  /** Beside its row, clear of the day bar. */
  function placeBeside({ row, flyout }: Group): void {
    // Cleared before measuring, so that the box is that of a column that is not parted.
    root.style.removeProperty('--rise');
    root.style.removeProperty('--fall');
    const box = row.getBoundingClientRect();
    const floor = Math.max(box.bottom, bar.getBoundingClientRect().top - ABOVE_BAR);
    flyout.style.setProperty('--fly-left', `${box.width + FLYOUT_GAP}px`);
    flyout.style.setProperty('--fly-height', `${Math.max(LEAST_HEIGHT, floor - MARGIN)}px`);
    // Level with its row if it fits, else moved up until it ends at the floor, but no nearer to
    // the window's edge than MARGIN. With a floor of 616, a row at 393 and a flyout 300 tall, top
    // is 316 and the shift −77px. The height is set first because offsetHeight depends on it.
    const top = Math.max(MARGIN, Math.min(box.top, floor - flyout.offsetHeight));
    flyout.style.setProperty('--fly-y', `${Math.round(top - box.top)}px`);
  }

  /** A panel at the window's foot leaves the column no room to part in. */
  const isDocked = () => document.body.matches('.dock-b');

  /** Inside the column, beside its heading, whose other rows make way. */
  function placeInColumn({ row, flyout }: Group, i: number): void {
    const box = row.getBoundingClientRect();
    const { top: topPx, bottom, left } = box;
    // A hidden flyout would measure as zero, so show unhides it before it calls place.
    const { right } = flyout.getBoundingClientRect();
    const { isAbove, mostPx } = flyoutPlace(
      { top: topPx, bottom, left, right },
      i,
      flyout.scrollHeight,
      {
        top: top.getBoundingClientRect(),
        bar: bar.getBoundingClientRect(),
        windowPx: innerHeight,
      },
    );
    flyout.style.removeProperty('--fly-left');
    flyout.style.setProperty('--fly-height', `${mostPx}px`);
    // Read only after the height limit is set: the rows must part by the height the flyout really
    // gets, not by the one it wants.
    const wayPx = flyout.offsetHeight + FLYOUT_GAP;
    flyout.style.setProperty('--fly-y', `${isAbove ? -flyout.offsetHeight : box.height}px`);
    const partedPx = i > 0 ? MARGIN : 0;
    root.style.setProperty('--rise', `${isAbove ? wayPx : partedPx}px`);
    root.style.setProperty('--fall', `${isAbove ? 0 : wayPx}px`);
  }

  function place(): void {
    // Resizes are reported with everything closed too.
    if (open < 0) return;
    if (phone.matches || isDocked()) placeBeside(groups[open]);
    else placeInColumn(groups[open], open);
    shadeFoot(groups[open]);
  }

  function shadeFoot({ flyout }: Group): void {
    const belowPx = flyout.scrollHeight - flyout.clientHeight - flyout.scrollTop;
    flyout.classList.toggle('more', belowPx > MORE_PX);
  }

  function show(next: number, by: Trigger | null): void {
    stopTimer();
    const isHover = by === 'hover' && open >= 0 && next !== open && !phone.matches;
    // Has to be measured before the classes and the hidden flags below change the layout.
    const topBefore = isHover ? groups[next].row.getBoundingClientRect().top : 0;
    open = next;
    trigger = by;
    root.toggleAttribute('data-expanded', open >= 0);
    if (open < 0 || phone.matches) {
      for (const name of ['--rise', '--fall', '--anchor-offset']) root.style.removeProperty(name);
    }
    groups.forEach(({ row, heading, flyout }, i) => {
      row.classList.toggle('before', open >= 0 && i < open);
      row.classList.toggle('after', open >= 0 && i > open);
      flyout.hidden = i !== open;
      heading.ariaExpanded = String(i === open);
    });
    if (isHover) {
      // The column centres itself anew: the heading under the mouse stays there.
      const moved = topBefore - groups[next].row.getBoundingClientRect().top;
      // The place just measured already includes the former offset, so the difference is added to
      // it: a heading that went from 300 to 285 adds 15px.
      const offset = Number.parseFloat(root.style.getPropertyValue('--anchor-offset')) || 0;
      root.style.setProperty('--anchor-offset', `${offset + moved}px`);
    }
    paint();
    place();
  }

  const close: LayerSelector['close'] = ({ restore = false, suppressHover = false } = {}) => {
    if (open < 0) return false;
    // Taken before show, which sets `open` to −1. The hold is set after it and, without
    // suppressHover, is lifted.
    const { heading } = groups[open];
    show(-1, null);
    isHoverHeld = suppressHover;
    if (restore) heading.focus({ preventScroll: true });
    return true;
  };

  function enter(i: number): void {
    // A flyout opened by keyboard is not taken away by a mouse that happens to pass.
    if (isHoverHeld || trigger === 'keyboard' || open === i) return;
    later(open < 0 ? OPEN_MS : SWITCH_MS, () => show(i, 'hover'));
  }

  const isAtRest = watchMouse();
  const isMouse = ({ pointerType }: PointerEvent) => pointerType === 'mouse';

  function triggerOf(event: MouseEvent): Trigger {
    // A click made by Enter or Space has a detail of 0. Where the click event carries no
    // pointerType, the device's main pointer has to answer.
    if (event.detail === 0) return 'keyboard';
    const kind = (event as Partial<PointerEvent>).pointerType;
    if (kind) return kind === 'mouse' ? 'hover' : 'touch';
    return matchMedia('(hover: hover) and (pointer: fine)').matches ? 'hover' : 'touch';
  }

  groups.forEach((group, i) => {
    const { heading, flyout } = group;
    flyout.addEventListener('scroll', () => shadeFoot(group), { passive: true });
    heading.addEventListener('pointerenter', (event) => {
      if (!isMouse(event)) return;
      // No timer starts here; the next mouse move in the root lifts the hold and counts as
      // entering.
      if (isAtRest(event)) isHoverHeld = true;
      else enter(i);
    });
    heading.addEventListener('pointerleave', stopTimer);
    flyout.addEventListener('pointerenter', stopTimer);
    heading.addEventListener('click', (event) => {
      const by = triggerOf(event);
      // A mouse click on a heading that hover has just opened leaves it open, where a plain toggle
      // would shut it at once. A keyboard click closes it, and so does any click if touch or
      // keyboard had opened it.
      if (open === i && (trigger !== 'hover' || by === 'keyboard')) close({ suppressHover: true });
      else show(i, by);
    });
    heading.addEventListener('keydown', (event) => {
      if (event.key !== 'ArrowRight' && event.key !== 'ArrowDown') return;
      event.preventDefault();
      show(i, 'keyboard');
      // Only after show, as a button in a hidden flyout cannot take the focus.
      flyout.querySelector<HTMLElement>('button:not(:disabled)')?.focus();
    });
  });
  // Coming back within CLOSE_MS keeps the flyout open.
  root.addEventListener('pointerenter', stopTimer);
  root.addEventListener('pointerleave', (event) => {
    if (!isMouse(event)) return;
    isHoverHeld = false;
    if (trigger === 'hover') later(CLOSE_MS, () => close());
  });
  root.addEventListener('pointermove', (event) => {
    if (!isHoverHeld || !isMouse(event)) return;
    isHoverHeld = false;
    const i = groups.findIndex(({ heading }) => heading.contains(event.target as Node));
    if (i >= 0) enter(i);
  });
  root.addEventListener('focusout', ({ relatedTarget }) => {
    // relatedTarget is null when the focus goes to nothing or out of the window, which counts as
    // outside.
    const isInside = relatedTarget instanceof Node && root.contains(relatedTarget);
    if (trigger === 'keyboard' && !isInside) close();
  });
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      // Heard in the capture phase, so a handler further down that stops the event cannot keep the
      // menu open.
      if (!root.contains(target as Node)) close();
    },
    { capture: true },
  );
  window.addEventListener('resize', place);
  // Flyouts also change size when their content does, without any resize of the window.
  const sizes = new ResizeObserver(place);
  for (const each of [root, ...groups.map(({ flyout }) => flyout)]) sizes.observe(each);

  return {
    close,
    toggle() {
      // close tells whether anything was open; only if nothing was does the first group open.
      if (close({ restore: true })) return;
      show(0, 'keyboard');
      groups[0].heading.focus();
    },
    sync(state) {
      shown = state;
      paint();
    },
  };
}
