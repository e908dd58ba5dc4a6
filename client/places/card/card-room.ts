// Keeps the place that a card tells of in the part of the window that the card leaves free, by sliding the
// picture.
import type { PerspectiveCamera } from 'three';
import type { Clock } from '../../core/runtime.ts';
import type { MapHandle } from '../../map/map-handle.ts';

/** All lengths are CSS pixels of the window. */
export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

/** How far the picture has slid to the left and up. */
type Shift = ScreenPoint;

export interface Surroundings {
  readonly W: number;
  readonly H: number;
  /** The card's edges: it reaches the window's lower one, or nearly so. */
  readonly left: number;
  readonly top: number;
  readonly right: number;
  /** Lower edge of the bars on top. */
  readonly barsB: number;
}

const NO_SHIFT: Shift = { x: 0, y: 0 };
/** Half of a long name, and of the lines around it. */
const NAME = { x: 80, y: 30 };
const LEAST_STRIP = 40;
const SLIDE_MS = 320;

/** For a point of the picture as it would stand without a shift; one that is in sight stays where it is. */
export function pictureShift(at: ScreenPoint, shown: Shift, around: Surroundings): Shift {
  const { W, H, left, top, right, barsB } = around;
  const [x, y] = [at.x - shown.x, at.y - shown.y];
  const isBeside = x >= right + NAME.x || x <= left - NAME.x || y <= top - NAME.y;
  if (isBeside && x > 0 && x < W && y > Math.min(barsB, H / 2)) return shown;
  if (Math.max(left, W - right) > W / 3) {
    const middle = left < W - right ? (right + W) / 2 : left / 2;
    return { x: Math.round(at.x - middle), y: 0 };
  }
  const middle = (barsB + Math.max(top, barsB + LEAST_STRIP)) / 2;
  return { x: 0, y: Math.round(at.y - middle) };
}

export interface CardRoomHost {
  $(id: 'ovCard' | 'sheetPlace' | 'top'): HTMLElement;
  readonly map: Pick<MapHandle, 'setViewOffset' | 'clearViewOffset' | 'poke'> & {
    readonly camera: Pick<PerspectiveCamera, 'view'>;
  };
  readonly runtime: Pick<Clock, 'ticksMs' | 'nextFrame'>;
  readonly REDUCED: boolean;
}

export interface CardRoom {
  /** `at`: where its place stands now; without it, in the middle of the window as soon as the map is there. */
  opened(card: HTMLElement, at?: ScreenPoint): void;
  closed(): void;
}

export function createCardRoom({ $, map, runtime, REDUCED }: CardRoomHost): CardRoom {
  let card: HTMLElement | null = null;
  let place: ScreenPoint | null = null;
  let shown = NO_SHIFT;
  /** Where the slide that is under way ends. */
  let goal = NO_SHIFT;
  let stop = () => {};

  /** Other panels shift the picture too. */
  function isTaken(): boolean {
    const { view } = map.camera;
    return view?.enabled === true && (view.offsetX !== shown.x || view.offsetY !== shown.y);
  }

  function shift(to: Shift): void {
    shown = to;
    if (to.x || to.y) map.setViewOffset(innerWidth, innerHeight, to.x, to.y);
    else map.clearViewOffset();
    map.poke();
  }

  function slideTo(end: Shift): void {
    stop();
    goal = end;
    const from = shown;
    const isThere = end.x === from.x && end.y === from.y;
    const startMs = runtime.ticksMs();
    const step = () => {
      if (!card && isTaken()) {
        shown = goal = NO_SHIFT;
        return;
      }
      const share = isThere || REDUCED ? 1 : Math.min(1, (runtime.ticksMs() - startMs) / SLIDE_MS);
      const left = (1 - share) ** 3;
      shift({
        x: Math.round(end.x + left * (from.x - end.x)),
        y: Math.round(end.y + left * (from.y - end.y)),
      });
      if (share < 1) stop = runtime.nextFrame(step);
    };
    step();
  }

  function makeRoom(): void {
    if (!card) return;
    const [W, H] = [innerWidth, innerHeight];
    // Where the card will rest, not where its slide is now.
    const { offsetLeft: left, offsetTop: top, offsetWidth } = card;
    const barsB = $('top').getBoundingClientRect().bottom;
    const around = { W, H, left, top, right: left + offsetWidth, barsB };
    slideTo(pictureShift(place ?? { x: W / 2, y: H / 2 }, goal, around));
  }

  // The map has taken the shift back by then.
  window.addEventListener('resize', () => {
    shown = goal = NO_SHIFT;
    place = null;
    makeRoom();
  });
  const sizes = new ResizeObserver(makeRoom);
  for (const id of ['ovCard', 'sheetPlace'] as const) sizes.observe($(id));

  return {
    opened(element, at) {
      card = element;
      place = at ? { x: at.x + shown.x, y: at.y + shown.y } : null;
      makeRoom();
    },
    closed() {
      card = null;
      slideTo(NO_SHIFT);
    },
  };
}
