// The strip's panel: one line with its profile, a cursor through all of it, and a walk along it.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { Clock } from '../../core/runtime.ts';
import { createSlices, type IsLate } from '../../core/slices.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { stripBars } from './bars.ts';
import { createBoxes } from './label-boxes.ts';
import { createLineMoon } from './line-moon.ts';
import { createLineSun, type LineSunlight } from './line-sun.ts';
import { createLineWalk } from './line-walk.ts';
import { paintCursor, paintPicked } from './paint-cursor.ts';
import { paintKey, paintSnowName } from './paint-key.ts';
import {
  paintFlags,
  paintLifts,
  paintNotes,
  paintPlaces,
  paintSteepest,
  placeMarks,
  placeSteepest,
} from './paint-marks.ts';
import { paintLine, paintMountain, paintSnow } from './paint-profile.ts';
import { paintAxes, paintBars, paintNoSignal, paintSnowGaps } from './paint-scales.ts';
import { type Plot, plotOf } from './plot.ts';
import './profile-strip.css';
import { stripReadout } from './readout.ts';
import { createStripHead } from './strip-head.ts';
import { pointAt, type StripLine, stripLine } from './strip-line.ts';
import type { CoverReading, ProfileSection, StripMark, StripOptions } from './strip-options.ts';

/** Lines whose lengths differ by less are the same one, drawn anew. Metres. */
const SAME_M = 0.001;
/** Pixels around the cursor in which a note is told. */
const MARK_PX = 7;
const CORNER_PX = 30;

/** What a holder has handed over. */
export interface StripContent {
  readonly options: StripOptions;
  readonly sections: readonly ProfileSection[];
  /** Words at the start of a section, by its number. */
  readonly flags: ReadonlyMap<number, string>;
  readonly marks: readonly StripMark[];
  readonly temp: PisteTempSnapshot | null;
}

export interface StripView {
  readonly el: HTMLElement;
  /** Of another holder. */
  show(content: StripContent): void;
  /** The same holder's line. */
  setLine(content: StripContent): void;
  setTemp(snapshot: PisteTempSnapshot | null): void;
  refreshCover(): void;
  /** The map's pointer, metres along the line. */
  setBar(s: number | null | undefined): void;
  setPicked(leg: number | null | undefined): void;
}

/** What of a line does not follow the pointer, painted once. */
interface Picture {
  readonly surface: OffscreenCanvas;
  readonly line: StripLine;
  readonly plot: Plot;
  readonly bars: ReturnType<typeof stripBars>;
}

export interface StripViewParts {
  readonly clock: Pick<Clock, 'nextFrame' | 'after' | 'nowMs' | 'ticksMs'>;
  yieldTick(): Promise<unknown>;
}

export function createStripView({ clock, yieldTick }: StripViewParts): StripView {
  const play = h('button', 'ts-play', '▶');
  play.title = t('walk along it');
  play.setAttribute('aria-label', t('walk the line'));
  const canvas = h('canvas');
  const empty = h('p', 'ts-empty');
  const head = createStripHead(() => {
    el.classList.toggle('ts-head-on', head.isShown);
    options.onLayout?.();
  });
  const el = h('section', 'ts-wait', play, head.el, canvas, empty);
  el.id = 'profileStrip';
  el.setAttribute('aria-label', t('profile along the line'));

  let options: StripOptions = {};
  let flags: ReadonlyMap<number, string> = new Map();
  let marks: readonly StripMark[] = [];
  let snapshot: PisteTempSnapshot | null = null;
  let line: StripLine | null = null;
  let cover: readonly (CoverReading | null | undefined)[] | null = null;
  let sunlight: LineSunlight = { weights: null, colours: null, best: null };
  const sunOn = createLineSun();
  const moon = createLineMoon({ clock, yieldTick, found: () => tellClock() });

  let pointer = -1;
  /** The words at the pointer are, and only its line stays. */
  let isRead = false;
  let bar: number | null = null;
  let picked: number | null = null;
  let picture: Picture | null = null;
  /** Painted on while the other one is shown. */
  let spare: OffscreenCanvas | null = null;
  let isStale = true;
  let isAsked = false;

  const painting = createSlices(clock);

  function redraw(): void {
    if (isAsked) return;
    isAsked = true;
    clock.nextFrame(() => {
      isAsked = false;
      draw();
    });
  }
  function repaint(): void {
    isStale = true;
    redraw();
  }

  /** A long line takes longer than a frame may: the last picture stays until the new one is whole. */
  function* paint(width: number, tall: number, isLate: IsLate): Generator<undefined, void> {
    const canvasOf = (at: OffscreenCanvas | null) =>
      at?.width === width && at.height === tall ? at : new OffscreenCanvas(width, tall);
    const surface = canvasOf(spare);
    const ink = surface.getContext('2d');
    if (!line || !ink) return;
    const shown = line;
    const ratio = devicePixelRatio || 1;
    const [w, height] = [width / ratio, tall / ratio];
    const bars = stripBars(shown, options, sunlight, snapshot);
    const plot = plotOf(shown, { w, h: height, bars: bars.length, hasFlags: flags.size > 0 });
    const boxes = createBoxes(plot);
    if (!head.isShown && !play.hidden) {
      boxes.take({ x: w - CORNER_PX, y: 0, w: CORNER_PX, h: CORNER_PX });
    }
    ink.reset();
    ink.scale(ratio, ratio);
    const parts = { ink, line: shown, plot, boxes };
    const readings = cover;
    const places = placeMarks(parts);
    const steepest = placeSteepest(parts);
    for (const layer of [
      () => paintMountain(ink, shown, plot),
      () => paintSnow(ink, shown, plot, options),
      () => paintSnowGaps(ink, shown, plot, options),
      () => paintLine(ink, shown, plot, options),
      () => readings && paintNoSignal(ink, shown, plot, readings),
      () => paintBars(ink, shown, plot, bars),
      () => paintFlags(parts, flags),
      () => paintPlaces(parts, places),
      () => paintLifts(parts),
      () => paintNotes(parts, marks),
      () => steepest && paintSteepest(parts, steepest),
      () => paintSnowName(parts, options),
      () => paintAxes(ink, shown, plot),
      () => paintKey(ink, shown, plot, options),
    ]) {
      layer();
      if (isLate()) yield;
    }
    spare = picture?.surface ?? null;
    picture = { surface, plot, bars, line: shown };
    redraw();
  }

  const cursorAt = (shown: StripLine): number =>
    pointer >= 0 ? pointer : bar === null ? -1 : pointAt(shown, bar);

  /** The finished picture is copied; only what follows the pointer is drawn anew. */
  function draw(): void {
    const ratio = devicePixelRatio || 1;
    const width = Math.round(canvas.clientWidth * ratio);
    const tall = Math.round(canvas.clientHeight * ratio);
    if (!width || !tall) return;
    if (canvas.width !== width || canvas.height !== tall) {
      [canvas.width, canvas.height] = [width, tall];
      isStale = true;
    }
    if (!line) picture = null;
    else if (isStale) painting.run((isLate) => paint(width, tall, isLate), true);
    isStale = false;
    const ink = canvas.getContext('2d');
    if (!ink) return;
    ink.setTransform(1, 0, 0, 1, 0, 0);
    ink.clearRect(0, 0, width, tall);
    if (!picture) return;
    ink.drawImage(picture.surface, 0, 0, width, tall);
    if (picture.line !== line) return;
    const { plot, bars } = picture;
    ink.scale(ratio, ratio);
    if (picked !== null) paintPicked(ink, line, plot, picked);
    const i = cursorAt(line);
    if (i < 0) return;
    const { X } = plot;
    const x = X(line.S[i]!);
    const notes = marks.filter(({ s }) => Math.abs(X(s) - x) <= MARK_PX).map(({ text }) => text);
    const told =
      isRead && pointer >= 0 ? [] : stripReadout({ line, options, bars, cover, notes }, i);
    paintCursor(ink, line, plot, i, told);
  }

  const placeOf = (i: number): LonLat => [line!.LON[i]!, line!.LAT[i]!];

  /** `isUsers`: the holder is told. */
  function point(i: number, isUsers: boolean): void {
    if (i === pointer && !isRead) return;
    pointer = i;
    isRead = false;
    if (isUsers) options.onHover?.(line && i >= 0 ? placeOf(i) : null);
    redraw();
  }

  const walk = createLineWalk(clock, {
    at(s, follows) {
      if (!line) return;
      point(pointAt(line, s), false);
      if (follows) options.onFollow?.(placeOf(pointer));
    },
    changed(isWalking) {
      play.textContent = isWalking ? '❚❚' : '▶';
      play.setAttribute('aria-pressed', String(isWalking));
    },
  });
  play.addEventListener('click', () => {
    if (walk.isWalking) walk.stop();
    else if (line) {
      const isNearEnd = pointer >= line.S.length - 2;
      walk.start(pointer < 0 || isNearEnd ? 0 : line.S[pointer]!, line.L);
    }
  });

  function pointUnder({ clientX }: MouseEvent): number {
    if (!line || !picture) return -1;
    const { x0, x1 } = picture.plot;
    const share = (clientX - canvas.getBoundingClientRect().left - x0) / (x1 - x0);
    return pointAt(line, Math.max(0, Math.min(1, share)) * line.L);
  }
  canvas.addEventListener('pointerdown', (event) => {
    if (event.pointerType !== 'mouse' && !walk.isWalking) point(pointUnder(event), true);
  });
  // A finger leaves its words over the profile, until it does something else.
  addEventListener(
    'pointerdown',
    ({ pointerType, target }) => {
      if (pointerType === 'mouse' || target === canvas || pointer < 0 || isRead) return;
      isRead = true;
      redraw();
    },
    { capture: true },
  );
  canvas.addEventListener('pointermove', (event) => {
    if (!walk.isWalking) point(pointUnder(event), true);
  });
  canvas.addEventListener('pointerleave', ({ pointerType }) => {
    if (pointerType === 'mouse' && !walk.isWalking) point(-1, true);
  });
  canvas.addEventListener('click', (event) => {
    walk.stop();
    const i = pointUnder(event);
    point(i, true);
    if (i >= 0) options.onGo?.(placeOf(i));
  });
  new ResizeObserver(redraw).observe(canvas);
  onUnits(repaint);
  onPicturesLost(() => {
    picture = null;
    spare = null;
    repaint();
  });

  const tellClock = () => head.showClock(options, snapshot, sunlight.best, moon.startOf(line));

  function layForecast(): void {
    sunlight = line
      ? sunOn(line, snapshot, options.mayDangerRise?.())
      : { weights: null, colours: null, best: null };
    tellClock();
    repaint();
    const { weights } = sunlight;
    if (!line || !weights || !options.time || snapshot?.sun.status !== 'ok') return;
    if (snapshot.days.length) moon.look(line, snapshot.samples, weights);
  }

  function readCover(): void {
    const { cover: coverAt } = options;
    cover = line && coverAt ? Array.from(line.LON, (lon, i) => coverAt(lon, line!.LAT[i]!)) : null;
    repaint();
  }

  function setLine(content: StripContent, isSameHolder = true): void {
    const before = line;
    line = stripLine(content.sections, before);
    flags = content.flags;
    marks = content.marks.filter(({ s }) => line && s >= 0 && s <= line.L);
    const isSame = isSameHolder && before && line && Math.abs(line.L - before.L) <= SAME_M;
    if (isSame) {
      // It may have more points by now.
      const s = before.S[pointer];
      if (s !== undefined && line!.S[pointer] !== s) pointer = pointAt(line!, s);
    } else {
      walk.stop();
      point(-1, true);
    }
    if (!line || (bar !== null && bar > line.L)) bar = null;
    empty.textContent = line ? '' : (options.empty?.() ?? '');
    el.classList.toggle('ts-wait', !line && !options.empty);
    head.showVariants(options);
    readCover();
    layForecast();
  }

  return {
    el,
    setLine,
    refreshCover: readCover,

    show(content) {
      walk.stop();
      const previous = options;
      options = content.options;
      if (previous.temp && previous.temp !== options.temp) previous.temp(false);
      play.hidden = !options.onFollow;
      snapshot = null;
      bar = null;
      picked = null;
      tellClock();
      try {
        if (previous.temp !== options.temp) options.temp?.(true);
      } catch (error) {
        console.warn('strip forecast', error);
      }
      // What was just asked for may have answered already.
      snapshot = content.temp ?? snapshot;
      setLine(content, false);
    },

    setTemp(next) {
      snapshot = next;
      layForecast();
    },

    setBar(s) {
      const next = typeof s === 'number' && s >= 0 ? s : null;
      if (next === bar) return;
      bar = next;
      redraw();
    },

    setPicked(leg) {
      const next = Number.isInteger(leg) && leg! >= 0 ? leg! : null;
      if (next === picked) return;
      picked = next;
      redraw();
    },
  };
}
