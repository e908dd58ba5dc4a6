// The weather of one point by four models and their ensembles: a strip of days over charts in the same
// columns, seven days with today as the third.
import './weather-panel.css';
import { siteMs } from '../../core/days/site-clock.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { failWords } from '../../core/net/netcache.ts';
import type { Clock } from '../../core/runtime.ts';
import type { ParsedEnsemble, ParsedForecast, Series } from '../answers.ts';
import type { ModelId } from '../models.ts';
import { cacheKey } from '../requests.ts';
import type { WeatherBundle, WeatherSource } from '../weather-source.ts';
import { chartBlock, chartHead, dayAxis, dayBands, type HeadFacts, modelKey } from './blocks.ts';
import { depthChart } from './depth-chart.ts';
import { freezingChart, temperatureChart, windChart } from './hourly-charts.ts';
import { CH, type ChartId, chartIds, type HeightChip, type Layout, layOut } from './layout.ts';
import type { ModelChoice } from './model-choice.ts';
import { blank, loadingBody } from './placeholders.ts';
import type { Chart } from './plot.ts';
import { followPointers, partOf } from './pointers.ts';
import { snowChart } from './snow-chart.ts';
import { dayStrip } from './strip.ts';
import type { Painted } from './tips.ts';
import { fmtM } from './words.ts';
import { howToRead, sourceLine } from './words-to-read.ts';

export interface OwnDepth {
  /** Names the source: another key is another depth. */
  readonly key: string;
  /** "this spot", or what the depth is a middle value of. */
  readonly what: string;
  /** Centimetres on each day, NaN for days that were not published. */
  depthFor(days: readonly string[]): Promise<Series>;
}

export interface WeatherPoint {
  readonly lat: number;
  readonly lon: number;
  /** Metres; NaN leaves the height to the service. */
  readonly ele: number;
  readonly heights?: readonly HeightChip[];
  /** At one of the heights; null where nothing of ours lies there. */
  ours?(ele: number): OwnDepth | null;
}

export interface WeatherPanelOptions {
  readonly source: WeatherSource;
  readonly choice: ModelChoice;
  readonly clock: Pick<Clock, 'nowMs'>;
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

/** Or why they did not come. */
type Ranges = { readonly ens: ParsedEnsemble | null } | { readonly reason: string };

type State =
  | { readonly kind: 'empty' }
  | { readonly kind: 'loading' }
  | { readonly kind: 'error'; readonly reason: string }
  | { readonly kind: 'ok'; readonly fc: ParsedForecast; readonly ranges?: Ranges };

interface Point extends Omit<WeatherPoint, 'ours'> {
  readonly ours: OwnDepth | null;
  readonly place: WeatherPoint;
  readonly key: string;
}

const DRAW: Record<ChartId, (layout: Layout) => Chart | null> = {
  pr: snowChart,
  t: temperatureChart,
  w: windChart,
  z: freezingChart,
  h: depthChart,
};

function failure(text: string): HTMLElement {
  const again = h('button', 'btn', t('Try again'));
  again.type = 'button';
  again.dataset.again = '';
  return h('div', 'wx-error', h('p', '', text), again);
}

export function createWeather(root: HTMLElement, options: WeatherPanelOptions): WeatherPanel {
  const { source, choice, clock, title = t('Weather here'), onDay, onPreview } = options;
  const canPick = (iso: string) => onDay !== undefined && options.hasDay?.(iso) !== false;
  let state: State = { kind: 'empty' };
  let point: Point | null = null;
  let heights: readonly HeightChip[] = [];
  let chosen = 0;
  let generation = 0;

  let ours: Series | null = null;
  let isWaiting = false;

  let painted: Painted | null = null;
  let paintedPx = 0;
  let isReading = false;

  root.classList.add('wx');
  const pointers = followPointers(root, { painted: () => painted, onPreview });

  function contentPx(): number {
    const { paddingLeft, paddingRight } = getComputedStyle(root);
    const inner =
      root.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    return Math.floor(inner) || 0;
  }

  // Painting.

  function header(): HTMLElement {
    const mark = h('span', 'wx-mark', h('b', '', 'M'), 'orvane');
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
      chip.type = 'button';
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
    what: point?.ours?.what ?? '',
  });

  function paintLoading(): HTMLElement[] {
    const hasFreezing = !(choice.off.has('icon') && choice.off.has('gfs'));
    const ids: ChartId[] = ['pr', 't', 'w'];
    if (Number.isFinite(point?.ele) && hasFreezing) ids.push('z');
    if (point?.ours) ids.push('h');
    const facts = headFacts(undefined);
    const body = loadingBody(
      contentPx(),
      ids.map((id) => [id, chartHead(id, facts)] as const),
    );
    return [body, modelKey(choice.off), howToRead(null, false)];
  }

  function paintOk(fc: ParsedForecast, ranges: Ranges | undefined): HTMLElement[] {
    const ens = ranges && 'ens' in ranges ? ranges.ens : null;
    const facts = headFacts(ranges && ens !== null);
    const layout = layOut({
      ...facts,
      fc,
      ens,
      ours,
      contentPx: contentPx(),
      nowMs: siteMs(clock.nowMs()),
      off: choice.off,
    });
    const drawn = chartIds(layout, isWaiting).map((id) => ({ id, chart: DRAW[id](layout) }));
    painted = { layout, charts: drawn.flatMap(({ chart }) => chart ?? []) };
    const plots = h('div', 'wx-plots');
    for (const { id, chart } of drawn) {
      const picture = chart?.picture ?? blank('100%', CH[id], 8);
      plots.append(chartBlock(id, chartHead(id, facts), picture));
    }
    plots.append(dayAxis(layout), h('div', 'wx-tip g-read'));
    const how = howToRead(
      {
        charts: drawn.map(({ id }) => id),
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
    if (!ranges || 'ens' in ranges) return parts;
    const { reason } = ranges;
    const text = t('The likely ranges (ensembles) did not load ({reason}): main runs only.', {
      reason,
    });
    return [failure(text), ...parts];
  }

  function partsOf(now: Exclude<State, { kind: 'empty' }>): HTMLElement[] {
    if (now.kind === 'loading') return paintLoading();
    if (now.kind === 'ok') return paintOk(now.fc, now.ranges);
    const { reason } = now;
    return [failure(t('The weather could not be loaded ({reason}).', { reason }))];
  }

  function paint(): void {
    painted = null;
    paintedPx = contentPx();
    root.ariaBusy = String(state.kind === 'loading');
    if (state.kind === 'empty') {
      root.replaceChildren();
      return;
    }
    root.replaceChildren(header(), ...partsOf(state), sourceLine());
    pointers.restore();
  }

  const repaint = () => {
    if (state.kind === 'ok') paint();
  };

  // Loading.

  async function loadOurs(): Promise<void> {
    ours = null;
    const wanted = point?.ours;
    isWaiting = Boolean(wanted) && state.kind === 'ok';
    repaint();
    if (!wanted || state.kind !== 'ok') return;
    const { days } = state.fc;
    const depths = await Promise.resolve()
      .then(() => wanted.depthFor(days))
      .catch(() => []);
    if (point?.ours?.key !== wanted.key) return;
    isWaiting = false;
    ours = depths.some(Number.isFinite) ? depths : null;
    repaint();
  }

  /** The main runs are shown already: they never wait for these. */
  async function loadRanges(asked: Promise<WeatherBundle>): Promise<void> {
    const mine = generation;
    const answer = await asked
      .then(async ({ fc, ens }) => ({ fc, ranges: { ens: await ens } }))
      .catch((error: unknown) => ({ ranges: { reason: t(failWords(error)) } }));
    if (mine !== generation || state.kind !== 'ok') return;
    state = { ...state, ...answer };
    paint();
  }

  function retryRanges(fc: ParsedForecast, { lat, lon, ele }: Point): void {
    state = { kind: 'ok', fc };
    paint();
    void loadRanges(source.weatherFor(lat, lon, ele));
  }

  async function load(): Promise<void> {
    if (!point) return;
    onPreview?.(null);
    const mine = ++generation;
    state = { kind: 'loading' };
    pointers.forget();
    paint();
    try {
      const asked = source.weatherFor(point.lat, point.lon, point.ele);
      const { fc } = await asked;
      if (mine !== generation) return;
      state = { kind: 'ok', fc };
      void loadOurs();
      void loadRanges(asked);
    } catch (error) {
      if (mine !== generation) return;
      state = { kind: 'error', reason: t(failWords(error)) };
      paint();
    }
  }

  const at = (place: WeatherPoint): Point => {
    const ele = heights[chosen]?.ele ?? place.ele;
    const ours = place.ours?.(ele) ?? null;
    return { ...place, ele, ours, place, key: cacheKey(place.lat, place.lon, ele) };
  };

  function clear(): void {
    onPreview?.(null);
    generation++;
    state = { kind: 'empty' };
    point = null;
    heights = [];
    ours = null;
    isWaiting = false;
    pointers.forget();
    paint();
  }

  // Presses.

  function toggleModel(button: HTMLElement, id: ModelId): void {
    if (state.kind !== 'ok') return;
    const hadFocus = document.activeElement === button;
    choice.toggle(id, Object.keys(state.fc.models) as ModelId[]);
    if (hadFocus) root.querySelector<HTMLElement>(`[data-model="${id}"]`)?.focus();
  }

  root.addEventListener('click', (event) => {
    const day = partOf(event.target, '[data-iso]');
    const button = partOf(event.target, 'button');
    if (day || button) event.stopPropagation();
    if (day?.dataset.iso && state.kind === 'ok') onDay?.(day.dataset.iso);
    const { model, height, again } = button?.dataset ?? {};
    if (button && model) toggleModel(button, model as ModelId);
    if (height && point) {
      chosen = Number(height);
      point = at(point.place);
      void load();
    }
    if (again === undefined || !point) return;
    if (state.kind === 'ok') retryRanges(state.fc, point);
    else void load();
  });

  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    const { iso, sun } = (event.target as HTMLElement).dataset;
    if (iso === undefined && sun === undefined) return;
    event.preventDefault();
    if (iso !== undefined) onDay?.(iso);
    else pointers.toggleSun(Number(sun));
  });

  const endChoice = choice.onChange(repaint);
  const size = new ResizeObserver(() => {
    if (state.kind !== 'empty' && Math.abs(contentPx() - paintedPx) > 2) paint();
  });
  size.observe(root);

  return {
    show(next) {
      if (!Number.isFinite(next.lat) || !Number.isFinite(next.lon)) {
        clear();
        return;
      }
      const chips = (next.heights ?? []).filter(({ ele }) => Number.isFinite(ele));
      if (JSON.stringify(chips) !== JSON.stringify(heights)) {
        heights = chips;
        chosen = Math.max(
          0,
          chips.findIndex(({ on }) => on),
        );
      }
      const before = point;
      point = at(next);
      if (before?.key !== point.key || state.kind === 'error') void load();
      else if (before.ours?.key !== point.ours?.key) void loadOurs();
      else if (!Object.is(Math.round(before.ele), Math.round(point.ele))) repaint();
    },
    clear,
    repaint,
    get key() {
      return point?.key ?? '';
    },
    dispose() {
      endChoice();
      size.disconnect();
      clear();
    },
  };
}
