// The weather of one point by four models and their ensembles: a strip of days over charts in the same
// columns, seven days with today as the third.
import './weather-panel.css';
import { savedText } from '../../core/days/saved-text.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { h } from '../../core/dom.ts';
import { fill } from '../../core/fill.ts';
import { number, t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import type { Clock } from '../../core/runtime.ts';
import { createRests, yieldTick } from '../../core/yield-tick.ts';
import type { ModelId } from '../models.ts';
import { cacheKey } from '../requests.ts';
import type { WeatherSource } from '../weather-source.ts';
import { chartBlock, chartHead, dayAxis, dayBands, type HeadFacts, modelKey } from './blocks.ts';
import { depthChart } from './depth-chart.ts';
import { freezingChart, temperatureChart, windChart } from './hourly-charts.ts';
import { CH, type ChartId, chartIds, type HeightChip, type Layout, layOut } from './layout.ts';
import type { ModelChoice } from './model-choice.ts';
import { blank, loadingBody } from './placeholders.ts';
import type { Chart } from './plot.ts';
import {
  createPointWeather,
  type Forecast,
  type OwnDepth,
  type WantedPoint,
  type Weather,
} from './point-weather.ts';
import { followPointers, partOf } from './pointers.ts';
import { snowChart } from './snow-chart.ts';
import { dayStrip } from './strip.ts';
import type { Painted } from './tips.ts';
import { fmtM } from './words.ts';
import { howToRead, sourceLine } from './words-to-read.ts';

export interface WeatherPoint extends WantedPoint {
  readonly heights?: readonly HeightChip[];
  /** At one of the heights; null where nothing of ours lies there. */
  ours?(ele: number): OwnDepth | null;
}

export interface WeatherPanelOptions {
  readonly source: WeatherSource;
  readonly choice: ModelChoice;
  readonly clock: Clock;
  readonly title?: string;
  /** A day's name was pressed. */
  onDay?(iso: string): void;
  /** Whether the page could show that day; without this it always can. */
  hasDay?(iso: string): boolean;
  /** The pointer is over a time of a day, minutes after its midnight; null when it has left. */
  onPreview?(iso: string | null, minutes?: number): void;
}

export interface WeatherPanel {
  show(point: WeatherPoint): void;
  clear(): void;
  repaint(): void;
  /** Of the point shown, "" for none. */
  readonly key: string;
  dispose(): void;
}

/**
 * Each yield is a point where paint() may rest or give the work up. The finished elements come
 * only with the return value, and `painted` is null when there are no charts to point at.
 */
type Parts = Generator<void, { parts: HTMLElement[]; painted: Painted | null }>;

interface Point extends WantedPoint {
  readonly place: WeatherPoint;
  /**
   * The place and height as cacheKey rounds them; show() loads again only when this changes.
   */
  readonly key: string;
}

/** A forecast of this age is told to be old. */
const OLD_MS = 60 * 60_000;
/** Most devices make all charts sooner, and show no empty ones before. On a slow phone the page is heard between. */
const LONG_MS = 30;

const DRAW: Record<ChartId, (layout: Layout) => Chart | null> = {
  pr: snowChart,
  t: temperatureChart,
  w: windChart,
  z: freezingChart,
  h: depthChart,
};

function failure(text: string): HTMLElement {
  const again = h('button', 'btn', t('Try again'));
  // The empty value is falsy, so the click handler compares it with undefined instead of testing
  // its truth.
  again.dataset.again = '';
  return h('div', 'wx-error', h('p', '', text), again);
}

/** The same for what stands in its place once the panel is painted anew. */
const nameOf = (control: Element | null) =>
  control && JSON.stringify([control.nodeName, (control as HTMLElement).dataset]);

export function createWeather(root: HTMLElement, options: WeatherPanelOptions): WeatherPanel {
  const { source, choice, clock, title = t('Weather here'), onDay, onPreview } = options;
  // Without onDay no day can be picked. A missing hasDay yields undefined, which is not false, so
  // each day then counts as available.
  const canPick = (iso: string) => onDay !== undefined && options.hasDay?.(iso) !== false;
  let point: Point | null = null;
  let heights: readonly HeightChip[] = [];
  // An index into `heights`. It may point past the end, and at() then falls back to the height of
  // the place itself.
  let chosen = 0;

  // Belongs to the charts now in the page, not to those being made; null while loading, after an
  // error and when empty.
  let painted: Painted | null = null;
  // The content width that the latest painting started with. The layout is made from it, and the
  // resize observer compares against it.
  let paintedPx = 0;
  // Whether the reader has "How to read" open. Each painting makes a new details element, so its
  // state is kept here.
  let isReading = false;
  // The painting that may go on; a later call of paint() replaces it, and the older one stops at
  // its next step.
  let newest: Generator<void> | null = null;

  root.classList.add('wx');
  const pointers = followPointers(root, { painted: () => painted, onPreview });
  const weather = createPointWeather({
    source,
    clock,
    isSeen: () => !document.hidden && root.clientWidth > 0,
    changed: () => void paint(),
  });

  function contentPx(): number {
    const { paddingLeft, paddingRight } = getComputedStyle(root);
    const inner =
      root.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    // Rounds down so that the layout is not wider than the room there is: 400 with paddings of
    // 12.5 and 12 gives 375. A padding that does not parse makes NaN, which becomes 0.
    return Math.floor(inner) || 0;
  }

  // Painting.

  function header(): HTMLElement {
    const mark = h('span', 'wx-mark', h('b', '', 'M'), 'orvane');
    // The title names the height only where no chips do; chips carry the heights themselves.
    const isPlain = point && Number.isFinite(point.ele) && !heights.length;
    const words = isPlain
      ? t('{title} at {z} m', { title, z: number(Math.round(point!.ele)) })
      : title;
    const head = h('div', 'wx-head', h('h3', '', mark, h('span', '', words)));
    if (!heights.length) return head;
    const group = h('div', 'wx-heights');
    group.role = 'group';
    group.ariaLabel = t('height');
    heights.forEach(({ label, ele }, i) => {
      const chip = h('button', i === chosen ? 'on' : '', label, h('small', '', fmtM(ele)));
      // The index is kept as text, and "0" is a truthy string, so the click handler's plain test
      // also lets the first chip through.
      chip.dataset.height = String(i);
      chip.ariaPressed = String(i === chosen);
      chip.title = t('{label} of the ski area, {z}', { label, z: fmtM(ele) });
      group.append(chip);
    });
    head.append(group);
    return head;
  }

  const headFacts = (hasRanges: boolean | undefined): HeadFacts => ({
    ele: point?.ele ?? Number.NaN,
    heights,
    hasRanges,
    what: weather.own?.what ?? '',
  });

  function paintLoading(): HTMLElement[] {
    // The freezing chart gets a place only if at least one of these two models is switched on,
    // and, below, only if the height is known.
    const hasFreezing = !(choice.off.has('icon') && choice.off.has('gfs'));
    const ids: ChartId[] = ['pr', 't', 'w'];
    if (Number.isFinite(point?.ele) && hasFreezing) ids.push('z');
    if (weather.own) ids.push('h');
    // Undefined means it is not known yet whether the ranges will come, as distinct from false,
    // which means they failed.
    const facts = headFacts(undefined);
    const body = loadingBody(
      paintedPx,
      ids.map((id) => [id, chartHead(id, facts)] as const),
    );
    return [body, modelKey(choice.off), howToRead(null, false)];
  }

  // Makes the charts one at a time and touches nothing in the page. Notices go above the body by
  // unshift, so a failure of the ranges ends up over the note on age.
  function* paintOk({ fc, askedMs, ranges, ours }: Forecast): Parts {
    const nowMs = siteMs(clock.nowMs());
    const ens = ranges && 'ens' in ranges ? ranges.ens : null;
    // Three outcomes: ranges not there yet stay undefined, loaded ones give true and failed ones
    // false. The reading help below treats the first two alike and tells of main runs only on
    // false.
    const facts = headFacts(ranges && ens !== null);
    const layout = layOut({
      ...facts,
      fc,
      ens,
      ours: ours ?? null,
      contentPx: paintedPx,
      nowMs,
      off: choice.off,
    });
    yield;
    // The layout gets null for both a missing and an undefined `ours`; this flag keeps them apart.
    // It is true only where an own depth is expected and `ours` is still undefined.
    const ids = chartIds(layout, weather.own !== null && ours === undefined);
    const charts: Chart[] = [];
    const plots = h('div', 'wx-plots');
    for (const id of ids) {
      const chart = DRAW[id](layout);
      if (chart) charts.push(chart);
      // A chart that cannot be drawn leaves a blank of the same height, so the blocks below keep
      // their place. It is not in `charts`, so showTip finds no content for it.
      const picture = chart?.picture ?? blank('100%', CH[id], 8);
      plots.append(chartBlock(id, chartHead(id, facts), picture));
      yield;
    }
    plots.append(dayAxis(layout), h('div', 'wx-tip g-read'));
    const how = howToRead(
      {
        charts: ids,
        hasRanges: facts.hasRanges !== false,
        ele: facts.ele,
      },
      isReading,
    );
    how.addEventListener('toggle', () => {
      isReading = how.open;
    });
    const top = h('div', 'wx-top', dayStrip(layout, canPick), h('div', 'wx-sunbox'));
    const body = h('div', 'wx-body', dayBands(layout.dw, layout.nD, layout.today), top, plots);
    const parts = [body, modelKey(choice.off, fc.models, ens), how];
    // The absolute difference also catches a clock that now stands well before the time of asking.
    // Asked at 10:00, the forecast is told to be old from just after 11:00.
    if (Math.abs(clock.nowMs() - askedMs) > OLD_MS) {
      const when = savedText(askedMs, clock.nowMs());
      parts.unshift(
        h('div', 'wx-error', t('Forecast loaded {when}. A newer one follows by itself.', { when })),
      );
    }
    if (ranges && 'reason' in ranges) {
      const { reason } = ranges;
      const text = t('The likely ranges (ensembles) did not load ({reason}): main runs only.', {
        reason,
      });
      parts.unshift(failure(text));
    }
    // The last point where a newer painting can take over. From here to the end of painting() all
    // runs in one step, so `painted` and the page change together.
    yield;
    return { parts, painted: { layout, charts } };
  }

  // Only the branch with a forecast yields. The others return at once, so paint() has them in the
  // page before its first pause.
  function* partsOf(now: Weather): Parts {
    if (now.kind === 'ok') return yield* paintOk(now);
    if (now.kind === 'loading') return { parts: paintLoading(), painted: null };
    const parts =
      now.kind === 'error'
        ? [failure(t('The weather could not be loaded ({reason}).', { reason: now.reason }))]
        : [];
    return { parts, painted: null };
  }

  /** What was there stays until all of the new is made. */
  function* painting(): Generator<void> {
    const { now } = weather;
    // Must be set before partsOf, since both the loading body and the layout read it.
    paintedPx = contentPx();
    const made = yield* partsOf(now);
    painted = made.painted;
    root.ariaBusy = String(now.kind === 'loading');
    if (now.kind === 'empty') {
      root.replaceChildren();
      return;
    }
    // Noted before the fill, as an element taken out of the page loses its focus. The name is text
    // such as ["BUTTON",{"height":"1"}], which the new chip for the same height matches as well.
    const focused = root.contains(document.activeElement) && nameOf(document.activeElement);
    fill(root, header(), ...made.parts, sourceLine());
    // Steps in only if the focused control is gone. Without it a keyboard user would be thrown
    // back to the start of the page after each press of a chip or model; preventScroll keeps the
    // page where it is.
    if (focused && !root.contains(document.activeElement)) {
      const controls = root.querySelectorAll<HTMLElement>('button, summary, [tabindex]');
      [...controls].find((each) => nameOf(each) === focused)?.focus({ preventScroll: true });
    }
    // Comes after the fill and after `painted` is set, since the pointers read the latter through
    // their callback.
    pointers.restore();
  }

  // Drives one painting step by step and rests when due. If a second call comes during a rest,
  // `newest` no longer equals `steps`, and the first loop ends without touching the page.
  async function paint(): Promise<void> {
    const steps = painting();
    newest = steps;
    const rests = createRests(clock, yieldTick, LONG_MS);
    while (newest === steps && !steps.next().done) if (rests.isDue()) await rests.pause();
  }

  const repaint = () => {
    // Choices and units act on a painted forecast only; in the other states this does nothing.
    if (weather.now.kind === 'ok') void paint();
  };

  // Loading.

  const oursOf =
    ({ place, ele }: Point) =>
    () =>
      place.ours?.(ele) ?? null;

  // The preview and the pointers are dropped first, as they refer to a time in the charts about to
  // be replaced.
  function load(wanted: Point): void {
    onPreview?.(null);
    pointers.forget();
    weather.load(wanted, oursOf(wanted));
  }

  // Reads `heights` and `chosen`, so both must be up to date before the call. For 47.1234, 11.5678
  // and 1834 m the key is "47.12,11.57,1850": the height goes to 1830 and then to the nearest
  // fifty.
  const at = (place: WeatherPoint): Point => {
    const { lat, lon } = place;
    const ele = heights[chosen]?.ele ?? place.ele;
    return { lat, lon, ele, place, key: cacheKey(lat, lon, ele) };
  };

  /** All that the panel names, to the metre. */
  const heightsNamed = () =>
    [point?.ele ?? Number.NaN, ...heights.map(({ ele }) => ele)].map(Math.round).join();

  function clear(): void {
    onPreview?.(null);
    point = null;
    heights = [];
    pointers.forget();
    weather.clear();
  }

  // Presses.

  function toggleModel(id: ModelId): void {
    const { now } = weather;
    // The toggle is given the models that the forecast holds, so it needs a loaded one.
    if (now.kind === 'ok') choice.toggle(id, Object.keys(now.fc.models) as ModelId[]);
  }

  // One listener on the root serves all controls, which are made anew with each painting. A press
  // on a day or button stops here and does not reach handlers further out.
  root.addEventListener('click', (event) => {
    const day = partOf(event.target, '[data-iso]');
    const button = partOf(event.target, 'button');
    if (day || button) event.stopPropagation();
    const isOk = weather.now.kind === 'ok';
    if (day?.dataset.iso && isOk) onDay?.(day.dataset.iso);
    const { model, height, again } = button?.dataset ?? {};
    if (model) toggleModel(model as ModelId);
    if (height && point) {
      chosen = Number(height);
      // The new choice has to be set before at(), which takes the height from it.
      point = at(point.place);
      load(point);
    }
    if (again === undefined || !point) return;
    // With a forecast in the page, the button stands under the notice about the ranges, so only
    // those are asked for again; otherwise the whole point is loaded.
    if (isOk) weather.retryRanges();
    else load(point);
  });

  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    const { iso, sun } = (event.target as HTMLElement).dataset;
    // Other elements are left alone, so real buttons keep their native key press.
    if (iso === undefined && sun === undefined) return;
    // Keeps the space bar from scrolling the page.
    event.preventDefault();
    if (iso !== undefined) onDay?.(iso);
    else pointers.toggleSun(Number(sun));
  });

  const endChoice = choice.onChange(repaint);
  const endUnits = onUnits(repaint);
  const size = new ResizeObserver(() => {
    // Changes of up to 2 pixels are ignored: from 376 to 374 nothing happens, 373 paints again. A
    // change of height alone, such as a painting causes itself, has no effect either.
    if (weather.now.kind === 'empty' || Math.abs(contentPx() - paintedPx) <= 2) return;
    if (paintedPx === 0) weather.renew(); // it was hidden
    void paint();
  });
  size.observe(root);

  return {
    // Takes the new point in a fixed order: the old heights are noted, the choice is settled, then
    // the point is made from it. A changed key loads; an equal one only swaps the source of our
    // own depth and repaints if a named height moved.
    show(next) {
      if (!Number.isFinite(next.lat) || !Number.isFinite(next.lon)) {
        clear();
        return;
      }
      const named = heightsNamed();
      const chips = (next.heights ?? []).filter(({ ele }) => Number.isFinite(ele));
      const labels = (list: readonly HeightChip[]) => list.map(({ label }) => label).join();
      // Finer ground may move the heights under a choice.
      if (labels(chips) !== labels(heights)) {
        // With other labels the old index means nothing, so the chip marked `on` is chosen. If
        // none is marked, findIndex gives -1 and the first is taken.
        chosen = Math.max(
          0,
          chips.findIndex(({ on }) => on),
        );
      }
      heights = chips;
      const before = point;
      point = at(next);
      if (before?.key !== point.key) {
        load(point);
        return;
      }
      weather.setOurs(oursOf(point));
      // Heights of 1834 and 1841 m share the key height 1850, so nothing is loaded, yet the title
      // has to change to the new metre.
      if (heightsNamed() !== named) repaint();
    },
    clear,
    repaint,
    // A getter, so that callers see the present point and not the one at creation.
    get key() {
      return point?.key ?? '';
    },
    // Ends the subscriptions before clearing, so that no change of units, models or size starts a
    // painting during the teardown. clear() also tells onPreview that the pointer is gone.
    dispose() {
      endChoice();
      endUnits();
      size.disconnect();
      clear();
      weather.dispose();
    },
  };
}
