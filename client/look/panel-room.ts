// Keeps the place that a panel tells of in view beside it, by sliding the picture. The camera stays.
import type { Clock } from '../core/runtime.ts';
import type { MapHandle } from '../map/map-handle.ts';
import { type Box, placeInView, type ScreenPoint } from './place-in-view.ts';

/** Degrees, and metres above the sea. */
export type PlaceOnMap = readonly [lon: number, lat: number, h?: number];

export interface PanelRoom {
  /**
   * Without a place, the panel tells of what the map is flying to. `followed` is what the map keeps in its middle.
   * `onMiddle` hears where the middle of the free map is, now and whenever that changes.
   */
  open(
    panel: HTMLElement,
    place?: PlaceOnMap | 'followed',
    onMiddle?: (middle: ScreenPoint) => void,
  ): void;
  /** The panel will cover the map: the picture stays as it is. */
  hold(panel: HTMLElement): void;
  close(panel: HTMLElement): void;
  /** The window has another size, or a field report takes the map or leaves it. */
  frameAboveCard(): void;
}

type OverMap = 'top' | 'bar' | 'mapctl' | 'ctlNorth' | 'ctlLayers' | 'pill';

export interface PanelRoomHost {
  $(id: OverMap | 'sheetReport' | 'rpReticle'): HTMLElement;
  readonly map: Pick<MapHandle, 'setViewOffset' | 'clearViewOffset' | 'poke'> & {
    readonly view: Pick<MapHandle['view'], 'labelScreen'>;
  };
  readonly runtime: Pick<Clock, 'ticksMs' | 'nextFrame'>;
  readonly REDUCED: boolean;
}

const SLIDE_MS = 320;
const CENTRED: ScreenPoint = { x: 0, y: 0 };

export function createPanelRoom({ $, map, runtime, REDUCED }: PanelRoomHost): PanelRoom {
  let panel: HTMLElement | null = null;
  let place: PlaceOnMap | 'followed' | undefined;
  let onMiddle: ((middle: ScreenPoint) => void) | undefined;
  let isHeld = false;
  /** Until the panel has been measured once, its place may come from outside the window. */
  let isNew = false;
  /** How far the picture has slid to the left and up, and where the slide under way ends. */
  let shown = CENTRED;
  let goal = CENTRED;
  let stop = () => {};

  function shift(to: ScreenPoint): void {
    shown = to;
    if (to.x || to.y) map.setViewOffset(innerWidth, innerHeight, to.x, to.y);
    else map.clearViewOffset();
    map.poke();
  }

  function slideTo(end: ScreenPoint): void {
    if (end.x === goal.x && end.y === goal.y) return;
    stop();
    goal = end;
    const from = shown;
    const startMs = runtime.ticksMs();
    const step = () => {
      const share = REDUCED ? 1 : Math.min(1, (runtime.ticksMs() - startMs) / SLIDE_MS);
      const left = (1 - share) ** 3;
      shift({
        x: Math.round(end.x + left * (from.x - end.x)),
        y: Math.round(end.y + left * (from.y - end.y)),
      });
      if (share < 1) stop = runtime.nextFrame(step);
    };
    step();
  }

  /** Where the panel will rest, not where its slide is now. It may lie in another one. */
  function restOf(over: HTMLElement): Box {
    let [left, top] = [0, 0];
    for (let at: HTMLElement | null = over; at; at = at.offsetParent as HTMLElement | null) {
      left += at.offsetLeft;
      top += at.offsetTop;
    }
    return { left, top, right: left + over.offsetWidth, bottom: top + over.offsetHeight };
  }

  function overMap(): Box[] {
    const controls = [...$('top').children, $('bar'), $('mapctl'), $('ctlNorth'), $('ctlLayers')];
    const seen = controls
      .filter((each) => each.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
      .map((each) => each.getBoundingClientRect());
    // A track's profile stands beside the menu with its numbers.
    const drawers = document.querySelectorAll<HTMLElement>('.lpanel.open');
    const shown = [...drawers].filter((each) => each.checkVisibility({ visibilityProperty: true }));
    // What loads is told again and again: what is followed does not give way each time.
    const pill = place === 'followed' ? [$('pill').getBoundingClientRect()] : [];
    return [...shown.map(restOf), ...seen, ...pill];
  }

  /** Where the place stands once the slide has ended; null where it is out of reach. */
  function placeAtGoal(at: PlaceOnMap): ScreenPoint | null {
    const [[x, y] = [Number.NaN, Number.NaN]] = map.view.labelScreen([at]);
    const end = { x: x + shown.x - goal.x, y: y + shown.y - goal.y };
    // Whoever has moved on with the map is not called back.
    const reach = isNew ? 1 : 0;
    const isNear =
      Math.abs(end.x / innerWidth - 0.5) <= 0.5 + reach &&
      Math.abs(end.y / innerHeight - 0.5) <= 0.5 + reach;
    return isNear ? end : null;
  }

  function makeRoom(): void {
    if (isHeld) return;
    const isReporting = document.body.matches('.reporting');
    const over = isReporting ? $('sheetReport') : panel;
    if (!over) {
      slideTo(CENTRED);
      return;
    }
    const [W, H] = [innerWidth, innerHeight];
    const window = { left: 0, top: 0, right: W, bottom: H };
    const rest = restOf(over);
    const taken = [rest, ...overMap()];
    onMiddle?.(placeInView(null, window, taken));
    const middle = { x: W / 2, y: H / 2 };
    // What is followed comes back to the middle as its panel gives way.
    const at = !place || isReporting ? null : place === 'followed' ? middle : placeAtGoal(place);
    if (place && !isReporting && !at) return;
    // A report's cross always stands in the middle above its sheet, also where there is more room beside it.
    const seen = isReporting
      ? { x: W / 2, y: Math.round(rest.top / 2) }
      : placeInView(at, window, taken);
    if (isReporting) $('rpReticle').style.top = `${seen.y}px`;
    isNew = false;
    const from = at && at !== middle ? { x: at.x + goal.x, y: at.y + goal.y } : middle;
    slideTo({ x: Math.round(from.x - seen.x), y: Math.round(from.y - seen.y) });
  }

  // The controls above a panel find their place a frame after it has its size.
  const sizes = new ResizeObserver(() => void runtime.nextFrame(makeRoom));
  sizes.observe($('sheetReport'));

  return {
    open(next, at, tellMiddle) {
      if (panel) sizes.unobserve(panel);
      panel = next;
      place = at;
      onMiddle = tellMiddle;
      isNew = true;
      isHeld = false;
      sizes.observe(next); // tells of its present size too
    },
    hold(held) {
      isHeld = panel === held;
    },
    close(closing) {
      if (panel !== closing) return;
      sizes.unobserve(closing);
      panel = null;
      isHeld = false;
      slideTo(CENTRED);
    },
    frameAboveCard() {
      if (shown.x || shown.y) shift(shown);
      isNew = true;
      runtime.nextFrame(makeRoom);
    },
  };
}
