// The history of a mast: its season as a chart that is dragged, read day by day, and picks the map's day.
import { fmtDate } from '../../core/days/dates.ts';
import { h, svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { cm, signedCm } from '../../core/language/units.ts';
import type { Clock } from '../../core/runtime.ts';
import {
  clampStart,
  dayAt,
  daysInView,
  homeStart,
  isAtEnd,
  isAtStart,
  isWhollyIn,
  SPANS,
  type Span,
  slotsOf,
  slotWidth,
  startFor,
} from './chart-window.ts';
import { COL, drawSeason } from './season-chart.ts';
import { convDepth, leadErr, missingWords, type StationDay } from './season-day.ts';

const PAN_MS = 240;
const SETTLE_MS = 200;
/**
 * Wheel events have no closing event, so a pause of this length counts as the end of scrolling.
 */
const WHEEL_REST_MS = 160;
/**
 * Travel up to this length still counts as a tap, since a finger or mouse seldom holds quite
 * still.
 */
const DRAG_PX = 6;
/** A finger that rested longer before it let go meant to stop there. */
const FLICK_MS = 80;
/** How long a flick carries on. */
const GLIDE_MS = 180;
/**
 * Stands in for the height of a line when a wheel reports lines instead of pixels.
 */
const LINE_PX = 16;
/** Days that a step leaves in view. */
const KEPT = 4;

const DAY_MONTH = { day: 'numeric', month: 'short' } as const;

export interface HistoryFacts {
  readonly days: readonly StationDay[];
  readonly shown: string;
  readonly mapDate: string | null;
}

interface HistoryOptions {
  /**
   * Supplies time, frames and delays alike, so pans and settling run on one replaceable clock.
   */
  readonly clock: Clock;
  /**
   * Asked anew at each use and not kept, so a change in the facts shows with the next render or
   * frame.
   */
  readonly facts: () => HistoryFacts;
  readonly errColor: (error: number) => string;
  readonly onPick: (date: string) => void;
  /** The days that come to rest in view. */
  readonly onView: (days: readonly StationDay[]) => void;
}

export interface History {
  readonly element: HTMLElement;
  render(): void;
  /** To the last days, as the chart begins. */
  goHome(): void;
  showSeason(): void;
  /** Pans to the shown day unless it is in view. */
  reveal(): void;
  /** Ends a pan, a drag and the reading of a day. */
  rest(): void;
}

const dated = (iso: string, options: Intl.DateTimeFormatOptions = DAY_MONTH) =>
  fmtDate(iso, options);

function key(colour: string, words: string): HTMLElement {
  const bar = h('i');
  bar.style.background = colour;
  return h('span', '', bar, words);
}

/**
 * The title doubles as the accessible name, which the arrow buttons need because their text is a
 * bare glyph.
 */
function button(words: string, title = ''): HTMLButtonElement {
  const element = h('button', 'sc-btn', words);
  if (title) element.title = element.ariaLabel = title;
  return element;
}

/**
 * Builds the elements once and keeps the view in a few variables: start and goal for the window,
 * span for its length, picked for the day being read, drag for a held pointer. Movement goes
 * through moveTo, which clamps and calls renderWindow; reading goes through pick, which renews the
 * readout. Both end in drawSoon, so the picture is drawn at most once a frame.
 */
export function createHistory({ clock, facts, errColor, onPick, onView }: HistoryOptions): History {
  const today = button(t('Today'));
  const earlier = button('‹', t('earlier days'));
  const later = button('›', t('later days'));
  // Buttons stand in the key order of SPANS. showSeason relies on Season being the last.
  const spans = (Object.keys(SPANS) as Span[]).map((name) => {
    const element = h('button', '', t(name));
    element.addEventListener('click', () => show(name));
    return { name, element };
  });
  const readout = h('div', 'sc-read');
  readout.ariaLive = 'polite';
  const picture = svg('svg', {
    role: 'img',
    'aria-label': t('observed and modelled snow depth at this mast, by day'),
  });
  const lines = h(
    'div',
    'sc-key',
    key(COL.obs, t('observed')),
    key(COL.mod, t('model at the mast')),
    key(COL.conv, t('model − point conversion')),
  );
  const plot = h('div', 'sc-plot', picture);
  plot.tabIndex = 0;
  plot.role = 'group';
  plot.ariaLabel = t(
    'snow depth at this mast by day, observed and modelled; arrow keys read a day',
  );
  const hint = h('p', 'hint');
  const element = h(
    'section',
    'sc-history',
    h('div', 'sc-head', h('h3', '', t('History')), today, earlier, later),
    readout,
    plot,
    h('div', 'seg st-seg', ...spans.map(({ element }) => element)),
    hint,
  );
  element.ariaLabel = t('Season history');

  /** Place of the window's first slot among the days; between two while it moves. */
  let start = 0;
  /** And once it rests. */
  let goal = 0;
  let span: Span = '1 week';
  // Place of the day read by pointer or keys; -1 while nobody reads one.
  let picked = -1;
  let cancelPan = () => {};
  let cancelSettling = () => {};
  let isDrawing = false;
  // Set while a pointer is held down. Here x and start are those of the press, atMs is the time of
  // the press or the latest counted move, and v is the speed in days per millisecond.
  let drag: {
    id: number;
    x: number;
    start: number;
    isMoving: boolean;
    atMs: number;
    v: number;
  } | null = null;

  const days = () => facts().days;
  const shownAt = () => days().findIndex(({ date }) => date === facts().shown);
  const todayAt = () => days().findIndex(({ rel }) => rel === 0);
  // A picked day comes before the shown one, then today, then the last. With no days at all this
  // gives -1, for which renderReadout finds no day and returns.
  const readAt = () => [picked, shownAt(), todayAt()].find((day) => day >= 0) ?? days().length - 1;
  const count = () => slotsOf(days().length, span);
  const slots = () => ({ W: plot.clientWidth, start, slots: count() });
  const clamped = (to: number) => clampStart(to, days().length, count());
  const home = () => homeStart(days().length, count(), todayAt(), shownAt());

  /** On the way to `end`, if it moves by itself. */
  function moveTo(to: number, end = to): void {
    start = clamped(to);
    // During a pan the goal is already the end, so onView hears of the days where it will stop and
    // not of those it passes.
    goal = clamped(end);
    renderWindow();
  }

  function stopPan(): void {
    cancelPan();
    cancelSettling();
  }

  // Each pan first stops the one before it and any waiting wheel settling; two running at once
  // would pull start to different places.
  function panTo(to: number, ms = PAN_MS): void {
    stopPan();
    const from = start;
    const end = clamped(to);
    const beganMs = clock.ticksMs();
    const step = () => {
      const share = Math.min(1, (clock.ticksMs() - beganMs) / ms);
      // Fast at first, then slowing: at half the time 1 − 0.5³ = 0.875 of the way is done, so a
      // pan from 60 to 68 stands at 67. At share 1 it lands on the end itself.
      moveTo(from + (end - from) * (1 - (1 - share) ** 3), end);
      if (share < 1) cancelPan = clock.nextFrame(step);
    };
    cancelPan = clock.nextFrame(step);
  }

  function draw(): void {
    // Cleared before the early return below; otherwise a draw without a size would keep drawSoon
    // from ever asking for a frame again.
    isDrawing = false;
    const { clientWidth: W, clientHeight: H } = plot;
    const all = days();
    if (!W || !H || !all.length) {
      picture.replaceChildren();
      return;
    }
    drawSeason(picture, {
      ...slots(),
      H,
      days: all,
      today: todayAt(),
      shown: shownAt(),
      read: readAt(),
      isPicked: picked >= 0,
    });
  }

  function drawSoon(): void {
    // Several changes within one frame share a single draw, which reads the state as it is by
    // then.
    if (isDrawing) return;
    isDrawing = true;
    clock.nextFrame(draw);
  }

  function cells(day: StationDay): HTMLElement {
    const error = leadErr(day);
    const cell = (name: string, value: string, colour = '') => {
      const bar = h('i');
      bar.style.background = colour;
      return h('span', '', bar, h('small', '', t(name)), h('b', '', value));
    };
    const last = cell('error', signedCm(error));
    // Without an error there is nothing to grade, so the cell keeps the colour of its
    // surroundings.
    if (error !== null) last.style.color = errColor(error);
    return h(
      'div',
      'sc-cells',
      cell('observed', cm(day.obs), COL.obs),
      cell('model', cm(day.mod), COL.mod),
      cell('converted', cm(convDepth(day)), COL.conv),
      last,
    );
  }

  /** The card begins with the numbers of the shown day: here its chart's colours are explained in their place. */
  function numbersOf(day: StationDay): HTMLElement {
    if (day.date === facts().shown) return lines;
    if (day.file) return cells(day);
    const none = day.forecast
      ? 'forecast day: no station file yet'
      : 'no station file for this day';
    return h('p', 'sc-without', day.missing ? missingWords(day.missing) : t(none));
  }

  function tagOf(day: StationDay): HTMLElement {
    const { shown, mapDate } = facts();
    if (day.date === shown) {
      // The map can stand on another day than the card. Then the shown day is named after its
      // diamonds, not as the day on the map.
      const isOther = mapDate !== null && mapDate !== shown;
      return h('span', 'sc-shown', t(isOther ? 'the diamonds' : 'on the map'));
    }
    // The same condition under which tap does nothing, so the readout offers no click that would
    // have no effect.
    if (!day.any) return h('span', '', t('nothing on the map for this day'));
    const isMouse = matchMedia('(pointer:fine)').matches;
    return h('span', '', t(isMouse ? 'click: show on map' : 'tap: show on map'));
  }

  function renderReadout(): void {
    const day = days()[readAt()];
    if (!day) return;
    // A day without rel becomes NaN here, which is not above 0, so it gets no word.
    const kind = day.rel === 0 ? t('today') : Number(day.rel) > 0 ? t('forecast') : '';
    readout.replaceChildren(
      h('p', '', h('b', '', fmtDate(day.date)), kind && ` ${kind}`, ' · ', tagOf(day)),
      numbersOf(day),
    );
  }

  function hintText(all: readonly StationDay[]): string {
    // Expects at least one day; renderWindow calls it only then.
    const [first] = all;
    if (span === 'Season') {
      const end = dated(all[all.length - 1].date);
      return t('the whole season, {start} to {end}', { start: dated(first.date), end });
    }
    if (isAtStart(start)) {
      const date = dated(first.date, { day: 'numeric', month: 'long' });
      return t('{date}: the start of the season', { date });
    }
    return t('drag or scroll sideways: back to {date}', { date: dated(first.date) });
  }

  function render(): void {
    renderReadout();
    renderWindow();
  }

  /** Without the day that is read: a screen reader would tell it anew at each step of a pan. */
  function renderWindow(): void {
    const all = days();
    onView(all.slice(...daysInView(goal, count())));
    const at = todayAt();
    // Hidden when today is no day of this season or is already in full view, where the button
    // would have little to do.
    today.hidden = at < 0 || isWhollyIn(at, start, count());
    earlier.disabled = isAtStart(start);
    later.disabled = isAtEnd(start, all.length, count());
    for (const { name, element } of spans) {
      element.classList.toggle('on', name === span);
      element.ariaPressed = String(name === span);
    }
    plot.classList.toggle('whole', span === 'Season');
    hint.textContent = all.length ? hintText(all) : '';
    drawSoon();
  }

  function pick(day: number): void {
    // Pointer moves come many times within one slot. Stopping here keeps the live readout from
    // being replaced for the same day.
    if (day === picked) return;
    picked = day;
    renderReadout();
    drawSoon();
  }

  function show(name: Span): void {
    stopPan();
    // The span has to change before home is asked, because the number of slots and so the start
    // depend on it.
    span = name;
    moveTo(home());
  }

  function tap(at: number): void {
    const day = days()[at];
    // Ends the reading first, so that the readout falls back to the shown day. The shown day
    // itself and days with nothing on the map are not passed on.
    pick(-1);
    if (day?.any && day.date !== facts().shown) onPick(day.date);
  }

  const under = ({ clientX }: MouseEvent) =>
    dayAt(clientX - plot.getBoundingClientRect().left, slots(), days().length);

  today.addEventListener('click', () => panTo(home()));
  // A window of 9 slots moves by 5 days, one of 28 by 24. Rounding brings a window that stands
  // between two days back to whole slots.
  earlier.addEventListener('click', () => panTo(Math.round(start) - (count() - KEPT)));
  later.addEventListener('click', () => panTo(Math.round(start) + (count() - KEPT)));

  plot.addEventListener('click', (event) => event.stopPropagation());
  plot.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || !days().length) return;
    event.stopPropagation();
    // A press catches a moving chart, so the drag begins from where the picture stands now.
    stopPan();
    // With capture, moves and the release still arrive when the pointer leaves the plot, so a drag
    // is not left hanging.
    plot.setPointerCapture(event.pointerId);
    const atMs = clock.ticksMs();
    drag = { id: event.pointerId, x: event.clientX, start, isMoving: false, atMs, v: 0 };
  });
  plot.addEventListener('pointermove', (event) => {
    if (!days().length) return;
    if (!drag) {
      // Only a mouse can hover. For touch, a day is read by tapping or not at all while no drag is
      // on.
      if (event.pointerType === 'mouse') pick(under(event));
      return;
    }
    const travel = event.clientX - drag.x;
    // Applies only until the drag has begun; after that even small movements back towards the
    // press are followed.
    if (!drag.isMoving && Math.abs(travel) <= DRAG_PX) return;
    if (!drag.isMoving) {
      drag.isMoving = true;
      plot.classList.add('drag');
      pick(-1);
    }
    const before = start;
    // Measured from the press, not from the last move, so rounding or clamping at an end does not
    // add up. Pulling to the right lowers start and shows earlier days.
    moveTo(drag.start - travel / slotWidth(slots()));
    const nowMs = clock.ticksMs();
    // A running average that lets one uneven event count for 0.3. From rest, one day in 10 ms
    // gives 0.03 days per ms, which would glide 0.03 × 180 = 5.4 days. At least 1 ms is assumed,
    // against a division by zero.
    drag.v = 0.7 * drag.v + (0.3 * (start - before)) / Math.max(1, nowMs - drag.atMs);
    drag.atMs = nowMs;
  });
  function release(event: PointerEvent): void {
    // Also leaves when no drag is on, since undefined equals no pointer id.
    if (drag?.id !== event.pointerId) return;
    const { isMoving, atMs, v } = drag;
    endDrag();
    if (!isMoving) {
      // A cancelled pointer, such as when the browser takes over the gesture, must not pick a day.
      if (event.type === 'pointerup') tap(under(event));
      return;
    }
    const isFlick = clock.ticksMs() - atMs < FLICK_MS;
    // Rounded, so the window comes to rest with whole days in its slots.
    panTo(Math.round(start + (isFlick ? v * GLIDE_MS : 0)), SETTLE_MS);
  }
  function endDrag(): void {
    drag = null;
    plot.classList.remove('drag');
  }
  plot.addEventListener('pointerup', release);
  plot.addEventListener('pointercancel', release);
  plot.addEventListener('pointerleave', () => {
    if (!drag) pick(-1);
  });

  plot.addEventListener(
    'wheel',
    (event) => {
      const { deltaX, deltaY, deltaMode, shiftKey } = event;
      const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
      // Plain vertical scrolling stays with the page. The whole season has no days outside its
      // window to scroll to.
      if (span === 'Season' || !days().length || !(isSideways || shiftKey)) return;
      event.preventDefault();
      stopPan();
      // Three lines count as 48 pixels, which a plot 300 pixels wide with 9 slots turns into about
      // 1.7 days.
      const px = (isSideways ? deltaX : deltaY) * (deltaMode === 1 ? LINE_PX : 1);
      moveTo(start + px / slotWidth(slots()));
      // The next wheel event cancels this through stopPan, so the chart snaps to whole days only
      // after the last one.
      cancelSettling = clock.after(WHEEL_REST_MS, () => panTo(Math.round(start), SETTLE_MS));
    },
    { passive: false },
  );

  plot.addEventListener('keydown', (event) => {
    const steps: Readonly<Record<string, number>> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      Enter: 0,
      ' ': 0,
    };
    const step = steps[event.key];
    // Compared with undefined because 0 is a valid entry: Enter and space open the day being read.
    // Other keys pass through untouched.
    if (step === undefined || !days().length) return;
    event.preventDefault();
    event.stopPropagation();
    if (!step) {
      tap(readAt());
      return;
    }
    const day = Math.min(days().length - 1, Math.max(0, readAt() + step));
    pick(day);
    // The window moves only when the day would be cut off, and then puts it near the middle,
    // leaving room to go on either way.
    if (!isWhollyIn(day, start, count())) panTo(day - Math.round(count() / 2));
  });
  plot.addEventListener('blur', () => pick(-1));
  // Covers the case where the plot had no size when first drawn: gaining one brings a new draw.
  new ResizeObserver(drawSoon).observe(plot);

  function rest(): void {
    stopPan();
    endDrag();
    // Set directly and not through pick, so the readout stays as it is until the next render.
    picked = -1;
  }

  return {
    element,
    render,
    rest,
    goHome() {
      rest();
      show('1 week');
    },
    showSeason() {
      show('Season');
      // Where somebody has asked for it goes as the numbers come.
      spans.at(-1)?.element.focus({ preventScroll: true });
    },
    reveal() {
      const at = shownAt();
      // A shown day outside this season has no place to pan to, and one in full view leaves the
      // reader's window alone.
      if (at < 0 || isWhollyIn(at, start, count())) return;
      panTo(startFor(at, days().length, count()));
    },
  };
}
