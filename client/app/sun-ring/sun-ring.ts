// The sun on its ring around the date pill: the clock of the hour that the whole page shows. Dragging it winds
// through the day and past midnight into the next; a tap stays the pill's own.
import { innsbruckMinutes } from '../../core/days/dates.ts';
import { moonIllumination, moonPosition, moonWords } from '../../core/days/moon.ts';
import { advanceDay, hhmm, viennaInstant } from '../../core/days/vienna-clock.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { Clock } from '../../core/runtime.ts';
import type { CastShadows } from '../../map/ports/cast-shadows.ts';
import type { SunControls } from '../../neighbours/sun-controls.ts';
import { drawRing } from './ring-drawing.ts';
import {
  ringFraction,
  ringMinutes,
  type SunWindow,
  startWinding,
  sunWindow,
  type Winding,
  wind,
} from './ring-scale.ts';
import { type RingTrack, ringTrack } from './ring-track.ts';
import './sun-ring.css';

/** Pixels around the pill, for the sun and its rays. */
const PAD = 9;
const TICK_MS = 15_000;
/** A drag's release is no tap, if its click comes so soon. */
const SWALLOW_MS = 400;
const MOST_RATIO = 3;
const LAST_MIN = 1439;
/** Pixels from the sun and from the rail that a pointer may be off. */
const REACH = { fine: { handle: 13, rail: 5 }, touch: { handle: 22, rail: 8 } };
/** Pixels after which a press is a drag. */
const DRAG_PX = { handle: 3, rail: 6 };

export interface SunRingOptions {
  readonly shadows: CastShadows;
  readonly clock: Clock;
  /** Holds the pill. */
  readonly host: HTMLElement;
  readonly pill: HTMLElement;
  date(): string | null;
  /** Of the look point; null before the range is known. */
  geo(): readonly [lat: number, lon: number] | null;
  /** The pill's second line has become a clock, or is one no more. */
  onChange(): void;
  /** The clock tells another hour. */
  onHour(): void;
  /** Switches the shadows on by the reader's choice. */
  onWant(): void;
  /** Midnight was crossed. */
  setDay(iso: string): void;
}

interface Place {
  /** Of the canvas. */
  readonly width: number;
  readonly height: number;
  readonly track: RingTrack;
  readonly handleRadius: number;
}

type PagePoint = Pick<PointerEvent, 'clientX' | 'clientY'>;

interface Press {
  readonly id: number;
  readonly clientX: number;
  readonly clientY: number;
  readonly hit: 'handle' | 'rail';
  drag: { readonly day: string | null; winding: Winding } | null;
}

export function createSunControls(options: SunRingOptions): SunControls {
  const { shadows, clock, host, pill } = options;
  const bar = host.closest<HTMLElement>('#bar');
  const canvas = h('canvas');
  const ring = h('div', '', canvas);
  ring.id = 'sunRing';
  ring.tabIndex = 0;
  ring.role = 'slider';
  ring.ariaLabel = t('Time of day for the shadows');
  ring.ariaValueMin = '0';
  ring.ariaValueMax = `${LAST_MIN}`;
  host.append(ring);
  // Texts of their own: to replace them would lay out more of the page at each step of a drag.
  const [hour, moon] = [new Text(), new Text()];
  const clockText = h('span', 'clk', hour);
  const moonText = h('span', 'moon', moon);

  /** Of the pill; null while nothing of it is seen. */
  let place: Place | null = null;
  let isAttached = false;
  let sun: { readonly key: string; readonly window: SunWindow | null } = { key: '', window: null };
  let press: Press | null = null;
  let swallowsClick = false;
  let ticked = '';

  /** Searched for once a day and place. */
  function daylight(): SunWindow | null {
    const [date, geo] = [options.date(), options.geo()];
    const key = date && geo ? `${date} ${geo.map((deg) => deg.toFixed(1)).join(' ')}` : '';
    if (key !== sun.key) sun = { key, window: date && geo ? sunWindow(date, ...geo) : null };
    return sun.window;
  }

  const instant = () => {
    const date = options.date();
    return date === null ? null : viennaInstant(date, shadows.minutes());
  };

  /**
   * Follows the pill's own box: pressing it scales what is seen. Not for each drawing, as reading a box
   * makes the browser lay out the page.
   */
  function layout(): void {
    const { offsetWidth, offsetHeight, offsetLeft, offsetTop } = pill;
    place = null;
    if (!offsetWidth) return;
    const [width, height] = [offsetWidth + 2 * PAD, offsetHeight + 2 * PAD];
    const box = { left: offsetLeft - PAD, top: offsetTop - PAD, width, height };
    for (const [side, px] of Object.entries(box)) ring.style.setProperty(side, `${px}px`);
    const radius = Number.parseFloat(getComputedStyle(pill).borderTopLeftRadius) || 0;
    const track = ringTrack(PAD + 0.5, PAD + 0.5, offsetWidth - 1, offsetHeight - 1, radius);
    place = { width, height, track, handleRadius: offsetHeight < 44 ? 5.5 : 6.5 };
  }

  function isDayAt(minutes: number, window: SunWindow | null): boolean {
    if (window) return minutes >= window.rise && minutes <= window.set;
    const el = shadows.bodies?.sun.el;
    return el === undefined ? minutes >= 360 && minutes <= 1080 : el > -0.5;
  }

  function draw(): void {
    const c = place && canvas.getContext('2d');
    if (!place || !c) return;
    const minutes = shadows.minutes();
    ring.ariaValueNow = `${Math.round(minutes)}`;
    ring.ariaValueText = hhmm(minutes);
    const ratio = Math.min(MOST_RATIO, devicePixelRatio);
    const [width, height] = [place.width, place.height].map((px) => Math.round(px * ratio));
    if (canvas.width !== width || canvas.height !== height)
      Object.assign(canvas, { width, height });
    c.setTransform(ratio, 0, 0, ratio, 0, 0);
    const [window, ms, geo] = [daylight(), instant(), options.geo()];
    drawRing(c, place.width, place.height, {
      track: place.track,
      margin: PAD,
      at: ringFraction(minutes, window),
      now: ringFraction(innsbruckMinutes(clock.nowMs()), window),
      isOn: shadows.on,
      isDay: isDayAt(minutes, window),
      moon: ms === null ? null : moonIllumination(ms),
      isMoonUp: ms === null || geo === null || moonPosition(ms, ...geo).el > 0,
      radius: place.handleRadius,
    });
  }

  function setTip(extra: string): void {
    if (pill.dataset.tipExtra !== extra) pill.dataset.tipExtra = extra;
  }

  function paintClock(): void {
    const text = hhmm(shadows.minutes());
    clockText.classList.toggle('set', shadows.override !== null);
    const ms = instant();
    const lit = ms === null ? null : moonIllumination(ms);
    const words = lit && moonWords(lit);
    const phase = words ? ` · ${words.glyph} ${words.text}` : '';
    if (hour.data !== text || moon.data !== phase) {
      hour.data = text;
      moon.data = phase;
      options.onHour();
    }
    const share = lit && t('Moon {n} % lit', { n: Math.round(100 * lit.fraction) });
    setTip(
      share
        ? [share, shadows.light === 'moon' && t('casting the shadows')].filter(Boolean).join(', ')
        : '',
    );
  }

  function paint(): void {
    if (isAttached) paintClock();
    draw();
  }

  function attach(): void {
    if (isAttached === shadows.on) return;
    isAttached = shadows.on;
    document.body.classList.toggle('cast-shadows', isAttached);
    if (!isAttached) {
      clockText.remove();
      moonText.remove();
      setTip('');
    }
    options.onChange();
  }

  const want = () => {
    if (!shadows.on) options.onWant();
  };

  /** In the ring's own pixels, whatever the bar's scale. */
  function local({ clientX, clientY }: PagePoint): [number, number] {
    const { left, top, width } = ring.getBoundingClientRect();
    const scale = width / ring.offsetWidth || 1;
    return [(clientX - left) / scale, (clientY - top) / scale];
  }

  function hitBy(event: PointerEvent): Press['hit'] | null {
    if (!place || !ring.offsetParent || getComputedStyle(ring).visibility === 'hidden') return null;
    const [x, y] = local(event);
    const reach = event.pointerType === 'touch' ? REACH.touch : REACH.fine;
    const [sunX, sunY] = place.track.at(ringFraction(shadows.minutes(), daylight()));
    if (Math.hypot(x - sunX, y - sunY) <= reach.handle) return 'handle';
    return place.track.nearest(x, y).d <= reach.rail ? 'rail' : null;
  }

  function take(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
  }

  function down(event: PointerEvent): void {
    if (event.button !== 0 || press?.drag) return;
    press = null;
    // What lies over the bar has the pointer for itself.
    if (!(event.target instanceof Node) || !host.parentElement?.contains(event.target)) return;
    layout();
    const hit = hitBy(event);
    if (!hit) return;
    const { pointerId: id, clientX, clientY } = event;
    press = { id, clientX, clientY, hit, drag: null };
    if (hit === 'handle') take(event);
  }

  const wayBetween = (a: PagePoint, b: PagePoint) =>
    Math.hypot(b.clientX - a.clientX, b.clientY - a.clientY);

  /** Whether the pointer has left the rail rather than followed it. */
  function isAcross(from: Press, to: PagePoint): boolean {
    if (!place) return false;
    const { track } = place;
    const [[x0, y0], [x1, y1]] = [from, to].map((at) => track.at(track.nearest(...local(at)).s));
    return Math.hypot(x1 - x0, y1 - y0) < wayBetween(from, to) / 2;
  }

  function startDrag(of: Press): NonNullable<Press['drag']> {
    const s = ringFraction(shadows.minutes(), daylight());
    of.drag = { day: options.date(), winding: startWinding(s) };
    try {
      host.setPointerCapture(of.id);
    } catch {
      // The pointer has gone already.
    }
    showHold('grabbing');
    want();
    return of.drag;
  }

  /** Tells a mouse over the bar that the sun can be taken. */
  function showHold(hold: '' | 'grab' | 'grabbing'): void {
    if (bar && bar.dataset.sunHold !== hold) bar.dataset.sunHold = hold;
  }

  function hover(event: PointerEvent): void {
    if (event.pointerType !== 'mouse' || !(event.target instanceof Node)) return;
    showHold(bar?.contains(event.target) && hitBy(event) === 'handle' ? 'grab' : '');
  }

  function move(event: PointerEvent): void {
    if (!press) hover(event);
    if (!press || event.pointerId !== press.id) return;
    // Let go outside the window, where nobody hears of it.
    if (!event.buttons) {
      press = null;
      showHold('');
      return;
    }
    if (!press.drag) {
      const way = wayBetween(press, event);
      if (way < DRAG_PX[press.hit]) return;
      if (press.hit === 'rail' && isAcross(press, event)) {
        press = null; // it pulls at what lies above the bar
        return;
      }
    }
    const drag = press.drag ?? startDrag(press);
    take(event);
    if (!place) return;
    const winding = wind(drag.winding, place.track.nearest(...local(event)).s);
    drag.winding = winding;
    if (drag.day) options.setDay(advanceDay(drag.day, winding.days));
    shadows.setTime(ringMinutes(winding.turns, daylight()));
  }

  function up(event: PointerEvent): void {
    if (!press || event.pointerId !== press.id) return;
    const { drag } = press;
    press = null;
    if (!drag) return;
    showHold('');
    swallowsClick = true;
    clock.after(SWALLOW_MS, () => {
      swallowsClick = false;
    });
  }

  function click(event: Event): void {
    if (!swallowsClick) return;
    swallowsClick = false;
    take(event);
  }

  function key(event: KeyboardEvent): void {
    const step = event.shiftKey ? 60 : 10;
    const by = { ArrowLeft: -step, ArrowDown: -step, ArrowRight: step, ArrowUp: step }[event.key];
    if (by === undefined && event.key !== 'Home' && event.key !== 'Escape') return;
    take(event);
    if (by === undefined) {
      shadows.setTime(null);
      return;
    }
    want();
    shadows.setTime(Math.min(LAST_MIN, Math.max(0, shadows.minutes() + by)));
  }

  /** Without a set hour, the sun and all that shows the hour follow the clock. */
  function tick(): void {
    clock.after(TICK_MS, tick);
    daylight();
    const now = `${hhmm(shadows.minutes())} ${hhmm(innsbruckMinutes(clock.nowMs()))} ${sun.key}`;
    if (now === ticked) return;
    ticked = now;
    if (isAttached && shadows.override === null) shadows.setTime(null);
    else paint();
  }

  const early = { capture: true };
  document.addEventListener('pointerdown', down, early);
  document.addEventListener('pointermove', move, early);
  document.addEventListener('pointerup', up, early);
  document.addEventListener('pointercancel', up, early);
  document.addEventListener('click', click, early);
  ring.addEventListener('keydown', key);
  const follow = () => {
    layout();
    draw();
  };
  window.addEventListener('resize', follow);
  onPicturesLost(draw);
  const boxes = new ResizeObserver(follow);
  for (const box of [host, pill]) boxes.observe(box);
  shadows.listen(() => {
    attach();
    paint();
  });
  clock.after(TICK_MS, tick);
  attach();

  return {
    paint,
    runLine(line, text, warning = false) {
      if (isAttached) line.replaceChildren(clockText, moonText, warning ? ` · ${text}` : '');
      else line.textContent = text;
      paint();
    },
  };
}
