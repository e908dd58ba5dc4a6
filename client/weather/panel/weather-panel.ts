// The weather of one point by four models and their ensembles: a strip of days over charts in the same
// columns, seven days with today as the third.
import './weather-panel.css';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Series } from '../answers.ts';
import { MODELS, type ModelId } from '../models.ts';
import { cacheKey } from '../requests.ts';
import { DAYS, PAST_DAYS } from '../time-axis.ts';
import type { WeatherBundle, WeatherSource } from '../weather-source.ts';
import { depthChart } from './depth-chart.ts';
import { freezingChart, temperatureChart, windChart } from './hourly-charts.ts';
import {
  CH,
  type ChartId,
  chartIds,
  columns,
  type HeightChip,
  type Layout,
  layOut,
  PAD_L,
  PAD_R,
} from './layout.ts';
import type { ModelChoice } from './model-choice.ts';
import type { Chart } from './plot.ts';
import { snowChart } from './snow-chart.ts';
import { dayStrip, stripRows, sunTip } from './strip.ts';
import { columnName, dayName, fmtM } from './words.ts';
import { aheadCap, howToRead, sourceLine } from './words-to-read.ts';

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
  readonly ours?: OwnDepth;
}

export interface WeatherPanelOptions {
  readonly source: WeatherSource;
  readonly choice: ModelChoice;
  readonly clock: Pick<Clock, 'nowMs'>;
  readonly title?: string;
  /** A day's name was pressed. */
  onDay?(iso: string): void;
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

type State =
  | { readonly kind: 'empty' }
  | { readonly kind: 'loading' }
  | { readonly kind: 'error'; readonly reason: string }
  | { readonly kind: 'ok'; readonly bundle: WeatherBundle };

interface Point extends WeatherPoint {
  readonly key: string;
}

const HEADS: Record<ChartId, readonly [name: string, rest: string]> = {
  pr: ['New snow', ''],
  t: ['Temperature', ''],
  w: ['Wind', 'and gusts (dotted)'],
  z: ['0 °C line', ''],
  h: ['Snow depth evolution', 'and raw model depth (dotted)'],
};

const DRAW: Record<ChartId, (layout: Layout) => Chart | null> = {
  pr: snowChart,
  t: temperatureChart,
  w: windChart,
  z: freezingChart,
  h: depthChart,
};

/** Rows of the strip while it loads: width, height and corner. */
const BLANKS = [
  ['56%', 10, 4],
  ['36%', 8, 4],
  ['26px', 26, 13],
  ['70%', 17, 9],
  ['64%', 17, 9],
  ['44%', 11, 4],
  ['40%', 10, 4],
  ['78%', 18, 9],
] as const;

function blank(width: string, heightPx: number, cornerPx: number): HTMLElement {
  const element = h('i', 'wx-blank');
  Object.assign(element.style, { width, height: `${heightPx}px`, borderRadius: `${cornerPx}px` });
  return element;
}

/** One band a day behind strip and charts. */
function shading(dw: number, days: number, today: number): HTMLElement {
  const box = h('div', 'wx-days');
  for (let day = 0; day < days; day++) {
    const kind = day === today ? 'today' : day < today ? 'past' : day % 2 ? 'odd' : '';
    const band = h('i', kind);
    Object.assign(band.style, { left: `${PAD_L + day * dw + 1}px`, width: `${dw - 2}px` });
    box.append(band);
  }
  return box;
}

export function createWeather(root: HTMLElement, options: WeatherPanelOptions): WeatherPanel {
  const { source, choice, clock, title = t('Weather here'), onDay, onPreview } = options;
  let state: State = { kind: 'empty' };
  let point: Point | null = null;
  let heights: readonly HeightChip[] = [];
  let chosen = 0;
  let generation = 0;

  let ours: Series | null = null;
  let isWaiting = false;

  let layout: Layout | null = null;
  let charts: readonly Chart[] = [];
  let paintedPx = 0;
  let isReading = false;

  let hoverX: number | null = null;
  let hoverChart: ChartId | null = null;
  let isHeld = false;
  let sunDay = -1;

  root.classList.add('wx');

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
    const head = h('header', 'wx-head', h('h3', '', mark, h('span', '', words)));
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

  function chartHead(id: ChartId): HTMLElement {
    const [name, rest] = HEADS[id];
    let dim = rest && ` ${t(rest)}`;
    if (id === 'z') dim = ` · ${t('dotted: here {z}', { z: fmtM(point!.ele) })}`;
    if (id === 'z' && heights.length) dim += `, ${t('shaded: base to top')}`;
    const head = h('h4', '', t(name), dim && h('span', '', dim));
    if (id === 'h') {
      const what = point?.ours?.what ?? '';
      const first =
        what && what !== 'this spot' ? `${what[0].toUpperCase()}${what.slice(1)}. ` : '';
      const note = h(
        'span',
        'wx-info',
        h('i', 'i i-info'),
        h('span', 'wx-note g-read', first + aheadCap()),
      );
      note.tabIndex = 0;
      note.ariaLabel = aheadCap();
      head.append(note);
    }
    return head;
  }

  function block(id: ChartId, content: Element): HTMLElement {
    const element = h('section', 'wx-chart', chartHead(id), content);
    element.dataset.chart = id;
    return element;
  }

  function dayAxis({ days, today, dw }: Layout): HTMLElement {
    const axis = h('div', dw < 40 ? 'wx-axis tight' : 'wx-axis');
    axis.ariaLabel = t('days');
    for (const { iso, d } of days) {
      const weekday = `${dayName(iso).slice(0, 3)} ${Number(iso.slice(-2))}`;
      const cls = d === today ? 'wx-today' : d < today ? 'past' : '';
      const cell = h('span', cls, columnName(iso, d === today, weekday));
      Object.assign(cell.style, { left: `${PAD_L + d * dw}px`, width: `${dw}px` });
      axis.append(cell);
    }
    return axis;
  }

  function key(): HTMLElement {
    const bundle = state.kind === 'ok' ? state.bundle : null;
    const group = h('div', 'wx-key');
    group.role = 'group';
    group.ariaLabel = t('weather models (tap to hide)');
    for (const { id, short, label, who, color, ens } of MODELS) {
      if (bundle && !bundle.fc.models[id]) continue;
      const dot = h('i', 'wx-dot');
      dot.style.background = color;
      const isOn = !choice.off.has(id);
      const button = h('button', isOn ? '' : 'off', dot, short);
      button.type = 'button';
      button.dataset.model = id;
      button.ariaPressed = String(isOn);
      const runs = bundle?.ens?.models[id]?.n ?? ens?.members;
      button.title = t(
        ens
          ? '{model}, {who} (ensemble: {ensemble}, {n} runs). Tap to hide or show.'
          : '{model}, {who}. Tap to hide or show.',
        { model: label, who: t(who), ensemble: ens?.label, n: runs },
      );
      group.append(button);
    }
    group.append(h('span', 'wx-rain', h('i'), t('also rain')));
    return group;
  }

  function paintLoading(): HTMLElement[] {
    const { dw } = columns(contentPx(), DAYS);
    const strip = h('div', 'wx-strip');
    strip.style.setProperty('--days', String(DAYS));
    stripRows().forEach((label, row) => {
      const first = row === 0 ? h('i', 'spinner') : label;
      const name = h('span', 'wx-label', first);
      name.style.gridArea = `${row + 1} / 1`;
      strip.append(name);
      for (let day = 0; day < DAYS; day++) {
        const [width, heightPx, cornerPx] = BLANKS[row];
        const cell = blank(width, heightPx, cornerPx);
        cell.style.gridArea = `${row + 1} / ${day + 2}`;
        strip.append(cell);
      }
    });
    const hasFreezing = !(choice.off.has('icon') && choice.off.has('gfs'));
    const ids: ChartId[] = ['pr', 't', 'w'];
    if (Number.isFinite(point?.ele) && hasFreezing) ids.push('z');
    if (point?.ours) ids.push('h');
    const plots = h('div', 'wx-plots', h('p', 'wx-wait', t('Loading weather…')));
    plots.append(...ids.map((id) => block(id, blank('100%', CH[id], 8))), blank('100%', CH.ax, 6));
    const body = h('div', 'wx-body', shading(dw, DAYS, PAST_DAYS), strip, plots);
    return [body, key(), howToRead(null, false)];
  }

  function paintOk(bundle: WeatherBundle): HTMLElement[] {
    layout = layOut({
      bundle,
      contentPx: contentPx(),
      nowMs: clock.nowMs(),
      off: choice.off,
      ele: point?.ele ?? Number.NaN,
      heights,
      ours,
    });
    const ids = chartIds(layout, isWaiting);
    const drawn = new Map(ids.map((id) => [id, DRAW[id](layout!)]));
    charts = [...drawn.values()].filter((chart) => chart !== null);
    const plots = h('div', 'wx-plots');
    for (const [id, chart] of drawn) {
      plots.append(block(id, chart?.picture ?? blank('100%', CH[id], 8)));
    }
    plots.append(dayAxis(layout), h('div', 'wx-tip g-read'));
    const how = howToRead(
      {
        charts: ids,
        hasEnsemble: bundle.ens !== null,
        ensError: bundle.ensError,
        ele: point?.ele ?? Number.NaN,
      },
      isReading,
    );
    how.addEventListener('toggle', () => {
      isReading = how.open;
    });
    const top = h('div', 'wx-top', dayStrip(layout, onDay !== undefined), h('div', 'wx-sunbox'));
    const body = h('div', 'wx-body', shading(layout.dw, layout.nD, layout.today), top, plots);
    return [body, key(), how];
  }

  function paint(): void {
    layout = null;
    charts = [];
    sunDay = -1;
    paintedPx = contentPx();
    root.ariaBusy = String(state.kind === 'loading');
    if (state.kind === 'empty') {
      root.replaceChildren();
      return;
    }
    let parts: HTMLElement[];
    if (state.kind === 'loading') parts = paintLoading();
    else if (state.kind === 'ok') parts = paintOk(state.bundle);
    else {
      const again = h('button', 'btn', t('Try again'));
      again.type = 'button';
      again.dataset.again = '';
      const text = t('The weather could not be loaded ({reason}).', { reason: state.reason });
      parts = [h('p', 'wx-error', text, ' ', again)];
    }
    root.replaceChildren(header(), ...parts, sourceLine());
    showTip();
  }

  const repaint = () => {
    if (state.kind === 'ok') paint();
  };

  // Loading.

  async function loadOurs(): Promise<void> {
    ours = null;
    const wanted = point?.ours;
    isWaiting = wanted !== undefined && state.kind === 'ok';
    repaint();
    if (!wanted || state.kind !== 'ok') return;
    const { days } = state.bundle.fc;
    const depths = await Promise.resolve()
      .then(() => wanted.depthFor(days))
      .catch(() => []);
    if (point?.ours?.key !== wanted.key) return;
    isWaiting = false;
    ours = depths.some(Number.isFinite) ? depths : null;
    repaint();
  }

  async function load(): Promise<void> {
    if (!point) return;
    onPreview?.(null);
    const mine = ++generation;
    state = { kind: 'loading' };
    hoverX = null;
    isHeld = false;
    paint();
    try {
      const bundle = await source.weatherFor(point.lat, point.lon, point.ele);
      if (mine !== generation) return;
      state = { kind: 'ok', bundle };
      void loadOurs();
    } catch (error) {
      if (mine !== generation) return;
      state = { kind: 'error', reason: (error as Error).message };
      paint();
    }
  }

  const at = (place: WeatherPoint): Point => {
    const ele = heights[chosen]?.ele ?? place.ele;
    return { ...place, ele, key: cacheKey(place.lat, place.lon, ele) };
  };

  function clear(): void {
    onPreview?.(null);
    generation++;
    state = { kind: 'empty' };
    point = null;
    heights = [];
    ours = null;
    isWaiting = false;
    hoverX = null;
    paint();
  }

  // Pointers.

  const partOf = <Kind extends HTMLElement>(target: EventTarget | null, selector: string) =>
    (target as Element | null)?.closest<Kind>(selector) ?? null;

  function showTip(): void {
    const tip = root.querySelector<HTMLElement>('.wx-tip');
    const plots = root.querySelector<HTMLElement>('.wx-plots');
    if (!tip || !plots || !layout) return;
    const px = hoverX === null ? 0 : layout.X(hoverX);
    for (const line of root.querySelectorAll('.wx-cross')) {
      line.setAttribute('visibility', hoverX === null ? 'hidden' : 'visible');
      line.setAttribute('x1', String(px));
      line.setAttribute('x2', String(px));
    }
    const chart = charts.find(({ id }) => id === hoverChart);
    const content = hoverX === null ? null : chart?.tip(hoverX);
    const box = plots.querySelector<HTMLElement>(`[data-chart="${hoverChart}"]`);
    tip.hidden = !content || !box;
    if (!content || !box) return;
    const rows = content.rows.map(({ model, value }) => {
      const dot = h('i', 'wx-dot');
      dot.style.background = model.color;
      return h('p', 'wx-row', dot, h('span', '', model.short), h('b', '', value));
    });
    tip.replaceChildren(
      h('b', '', content.head),
      h('small', '', content.sub),
      ...rows,
      ...(content.foot ? [h('small', '', content.foot)] : []),
    );
    tip.classList.toggle('wide', hoverChart === 'h');
    const right = px + 12;
    const fits = right + tip.offsetWidth <= layout.width + PAD_R;
    tip.style.left = `${fits ? right : Math.max(0, px - 12 - tip.offsetWidth)}px`;
    const top = hoverChart === 'h' ? box.offsetTop + 16 - tip.offsetHeight : box.offsetTop - 22;
    tip.style.top = `${hoverChart === 'h' ? Math.max(0, top) : top}px`;
  }

  /** Puts the crosshair under a pointer over the plots. */
  function follow(event: PointerEvent, plots: HTMLElement): void {
    if (!layout) return;
    const x = (event.clientX - plots.getBoundingClientRect().left - PAD_L) / layout.dw;
    hoverX = Math.min(layout.nD - 1e-6, Math.max(0, x));
    // A finger's moves all go to the element that it pressed.
    const under = document.elementFromPoint(event.clientX, event.clientY);
    const chart = partOf(under, '[data-chart]')?.dataset.chart;
    if (chart) hoverChart = chart as ChartId;
    showTip();
  }

  function endHover(): void {
    hoverX = null;
    isHeld = false;
    showTip();
  }

  function showSun(day: number): void {
    const box = root.querySelector<HTMLElement>('.wx-sunbox');
    if (!box || !layout) return;
    sunDay = day;
    box.hidden = day < 0;
    if (day < 0) return;
    box.replaceChildren(sunTip(layout, day));
    const chip = root.querySelector<HTMLElement>(`[data-sun="${day}"]`);
    const strip = root.querySelector<HTMLElement>('.wx-top');
    if (!chip || !strip) return;
    const [a, b] = [chip.getBoundingClientRect(), strip.getBoundingClientRect()];
    const middle = a.left + a.width / 2 - b.left - box.offsetWidth / 2;
    const most = layout.width - box.offsetWidth;
    box.style.left = `${Math.max(0, Math.min(most, middle))}px`;
    box.style.top = `${a.bottom - b.top + 6}px`;
  }

  const toggleSun = (day: number) => showSun(sunDay === day ? -1 : day);
  const sunOf = (target: EventTarget | null) => {
    const chip = partOf(target, '[data-sun]');
    return chip ? Number(chip.dataset.sun) : -1;
  };

  root.addEventListener('pointerdown', (event) => {
    if (state.kind !== 'ok') return;
    const sun = sunOf(event.target);
    const isMouse = event.pointerType === 'mouse';
    if (sun >= 0 && !isMouse) {
      toggleSun(sun);
      endHover();
      return;
    }
    showSun(-1);
    if (isMouse) return;
    const plots = partOf<HTMLElement>(event.target, '.wx-plots');
    isHeld = plots !== null;
    if (plots) follow(event, plots);
    else endHover();
  });

  root.addEventListener('pointermove', (event) => {
    if (state.kind !== 'ok' || !layout) return;
    const plots = partOf<HTMLElement>(event.target, '.wx-plots');
    if (!plots) return;
    const isMouse = event.pointerType === 'mouse';
    if (isMouse || isHeld) follow(event, plots);
    if (event.pointerType === 'touch' || isHeld) return;
    const x = (event.clientX - plots.getBoundingClientRect().left - PAD_L) / layout.dw;
    const day = Math.min(layout.nD - 1, Math.max(0, Math.floor(x)));
    onPreview?.(layout.days[day].iso, Math.min(1440, Math.max(0, (x - day) * 1440)));
  });

  root.addEventListener('pointerleave', ({ pointerType }) => {
    if (pointerType === 'touch') return;
    if (pointerType === 'mouse') showSun(-1);
    onPreview?.(null);
    if (!isHeld) endHover();
  });

  root.addEventListener('pointerover', (event) => {
    if (event.pointerType !== 'mouse' || state.kind !== 'ok') return;
    const sun = sunOf(event.target);
    if (sun !== sunDay && (sun >= 0 || sunOf(event.relatedTarget) >= 0)) showSun(sun);
  });

  root.addEventListener('pointerup', (event) => {
    if (partOf(event.target, '.wx-plots')) event.stopPropagation();
  });

  function toggleModel(button: HTMLElement, id: ModelId): void {
    if (state.kind !== 'ok') return;
    const hadFocus = document.activeElement === button;
    choice.toggle(id, Object.keys(state.bundle.fc.models) as ModelId[]);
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
      point = at(point);
      void load();
    }
    if (again !== undefined && point) {
      source.forget(point.key);
      void load();
    }
  });

  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    const { iso, sun } = (event.target as HTMLElement).dataset;
    if (iso === undefined && sun === undefined) return;
    event.preventDefault();
    if (iso !== undefined) onDay?.(iso);
    else toggleSun(Number(sun));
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
