// The figure of one line in a card, kept at the page's day and hour.
import { innsbruckToday } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { h } from '../../core/dom.ts';
import { errorText, t } from '../../core/language/i18n.ts';
import { createDayClock } from '../../weather/clock/day-clock.ts';
import { type CaseResults, createFigure, type Figure } from '../figure/figure.ts';
import '../figure/figure.css';
import { createSunCanvas } from '../figure/sun-canvas.ts';
import {
  about,
  isRetry,
  nameOf,
  retryButton,
  subtitle,
  tail,
  weatherLine,
} from '../figure/words.ts';
import type { PisteGeometry } from '../line/plan.ts';
import { SCENARIOS } from '../model/config.ts';
import type { PisteTempApi, PisteTempParts } from './api.ts';
import { createLineView } from './line-view.ts';
import { createModelRun } from './model-run.ts';
import { resultKey } from './results.ts';

const FIRST_WIDTH = 320;
const NARROWEST = 240;
const SAME_WIDTH = 2;
const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

export interface CardView {
  attach(host: HTMLElement, layout?: () => void): void;
  retry(): void;
  dispose(): void;
}

export function createCardView(
  geometry: PisteGeometry,
  api: PisteTempApi,
  parts: PisteTempParts,
): CardView {
  const root = h('section', 'pt');
  let placed = () => {};
  let width = FIRST_WIDTH;
  let figure: Figure | null = null;
  // Index of the sample picked in the last figure, carried over because each paint builds a new
  // figure.
  let chosen: number | null = null;
  // Whether the figure on show has temperatures for its weather case; `isAhead` lets an old figure
  // stand only then.
  let hasTemperatures = false;
  /** What the figure was drawn from. */
  let drawnFrom: readonly unknown[] = [];
  let isDisposed = false;

  const setMinutes = (minutes: number) => api.setMinutes?.(minutes);
  const clock = createDayClock({
    ctl: () => ({
      when: api.when,
      setMinutes,
      setDate: (iso) => api.setDate?.(iso),
    }),
    days: () => view.days(),
  });
  const canvas = createSunCanvas(parts.clock);
  const view = createLineView(geometry, api, parts, { changed, moved: refresh });
  const model = createModelRun({
    compute: parts.compute,
    results: parts.results,
    yieldTick: parts.yieldTick,
    given() {
      const { plan } = view.ground;
      const { answer } = view.weather;
      return plan && answer && { plan, answer };
    },
    changed() {
      if (!isAhead()) refresh();
    },
  });

  // Looked up on each call under the key of the plan and answer in use, so the outcome follows the
  // view without a copy kept here. A case without a result yet is undefined.
  function results(): CaseResults {
    const { plan } = view.ground;
    const { answer } = view.weather;
    if (!plan || !answer) return {};
    const key = resultKey(plan, answer);
    return Object.fromEntries(SCENARIOS.map(({ id }) => [id, parts.results.get(key, id)]));
  }

  /** The last forecast's figure stands until the first temperatures of the next have come. */
  const isAhead = () =>
    hasTemperatures && view.weather.answer !== null && !model.error && !results().weather;

  // With 10:30 shown, the end is 10:31, so the time counts as past only once its minute is over.
  // Without a date or a forecast the end is NaN, the comparison is false and nothing counts as
  // past.
  function isPast(): boolean {
    const { date, minutes } = api.when();
    const { answer } = view.weather;
    const pos = date ? view.posOf(date, minutes) : Number.NaN;
    // The running minute is the present.
    const endMs = answer ? answer.parsed.t[0]! + pos * HOUR_MS + MINUTE_MS : Number.NaN;
    return endMs <= siteMs(parts.clock.nowMs());
  }
  const title = h('p', 'pt-sub');
  const explanation = about();
  /** A run's card tells it nowhere else; that of a route stands among its numbers above. */
  const steepest = () => (geometry.kind === 'piste' ? view.ground.plan?.steepest : undefined);
  const tellWhen = () =>
    title.replaceChildren(...subtitle({ ...api.when(), isPast: isPast() }, steepest()));

  function state(role: string, ...children: (Node | string)[]): HTMLElement {
    const block = h('div', 'pt-state', ...children);
    block.setAttribute('role', role);
    return block;
  }

  // Picks by what is there: a failure first, then missing ground, then a day without a sun
  // picture, and last the figure. Only that last branch sets `figure`, which `paint` has cleared
  // before, so null afterwards means that words stand in its place.
  function body(): (Node | null)[] {
    const { plan, error } = view.ground;
    const failure = error || model.error;
    if (failure) {
      return [
        state(
          'alert',
          t('The profile is unavailable: {error}', {
            error: errorText(failure, 'that did not work'),
          }),
          h('br'),
          retryButton(t('Try again')),
        ),
      ];
    }
    if (!plan) return [state('status', t('Reading the terrain along the line…'))];
    const day = view.day();
    const sun = day && view.sunOf(day.date);
    if (!day || !sun) {
      const { answer } = view.weather;
      const text = answer
        ? t(
            'This day is outside the forecast the weather models cover (about {n} days around today)',
            { n: Math.floor(answer.parsed.hours / 24) },
          )
        : t('There is no sun picture for this day');
      return [
        state('status', `${text}. ${t('Pick another day.')}`),
        h('div', 'pt-fig', clock.head),
      ];
    }
    const { head, track } = clock;
    figure = createFigure({
      view,
      plan,
      sun,
      day,
      width,
      results,
      canvas,
      track,
      head,
      setMinutes,
      cursor: (point) => api.cursor?.(point),
    });
    // Another plan may have fewer samples, and an index beyond them is not applied.
    if (chosen !== null && chosen < plan.samples.length) figure.choose(chosen);
    return [weatherLine(view), figure.el];
  }

  // What calls for a new figure when it changes, compared by identity in `refresh`. The minute is
  // left out because `show` moves the standing figure to it; today's date is in, so passing
  // midnight paints anew.
  const sources = () => [
    view.ground.plan,
    view.weather.answer,
    view.weather.state,
    api.when().date,
    view.day()?.date,
    innsbruckToday(parts.clock.nowMs()),
    width,
  ];

  function paint(): void {
    if (isDisposed) return;
    document.body.classList.add('pt-open');
    drawnFrom = sources();
    // Saved before the figure goes. If only words stood there, the earlier choice is kept.
    if (figure) chosen = figure.chosen;
    figure = null;
    // Noted before the children are replaced, since an element taken out of the document loses its
    // focus.
    const focused = document.activeElement as HTMLElement | null;
    tellWhen();
    const name = t('Sun, weather and snow temperature along {name}', { name: nameOf(geometry) });
    const children = [h('h3', '', name), title, ...body(), ...tail(view, explanation)];
    root.replaceChildren(...children.filter((child) => child !== null));
    show();
    // Whoever uses the clock by keyboard stays on it as it moves.
    if (root.contains(focused)) focused?.focus({ preventScroll: true });
    if (!figure) api.cursor?.(null);
    // The layout callback waits for the next frame, and the view may be disposed of by then.
    requestAnimationFrame(() => {
      if (!isDisposed) placed();
    });
  }

  function show(): void {
    figure?.update(api.when().minutes);
    hasTemperatures = figure !== null && results().weather !== undefined;
    clock.sync();
  }

  /** Only the hour or the temperatures are others, unless the figure stands for something else by now. */
  function refresh(): void {
    if (isDisposed) return;
    const now = sources();
    if (!figure || model.error || now.some((each, i) => each !== drawnFrom[i])) {
      paint();
      return;
    }
    tellWhen();
    show();
  }

  // With a new answer the model is told first. If the old figure is to stand, nothing is painted
  // here, and the model's own callback draws the new one once its temperatures have come.
  function changed(): void {
    if (view.weather.answer) model.update();
    if (!isAhead()) paint();
  }

  // One listener on the root serves the buttons of every paint. A click on any button stops here,
  // but only retry buttons lead further.
  root.addEventListener('click', (event) => {
    const button = (event.target as Element).closest('button');
    if (!button) return;
    event.stopPropagation();
    if (!isRetry(button)) return;
    // The outcome brings a new one.
    button.disabled = true;
    retry();
  });

  // Restarts one thing only: the model if it failed, else the ground if that failed, else the
  // weather.
  function retry(): void {
    if (model.error) {
      model.update();
      paint();
    } else if (view.ground.error) view.retry();
    else view.weather.retry();
  }

  const sized = new ResizeObserver(([entry]) => {
    const next = Math.max(NARROWEST, Math.floor(entry!.contentRect.width));
    // Small changes are ignored: from 320 pixels, 322 keeps the figure and 323 draws it anew.
    // While no figure stands, the new width waits for the next one.
    if (Math.abs(next - width) <= SAME_WIDTH) return;
    width = next;
    if (figure) paint();
  });
  sized.observe(root);
  api.hold?.();
  paint();

  return {
    retry,

    // May be called again: the newest layout callback replaces the last, and the root moves only
    // when the host is another.
    attach(host, layout = () => {}) {
      placed = layout;
      if (root.parentElement !== host) host.append(root);
    },

    dispose() {
      // A second call does nothing, so the one `hold` at creation is matched by one `release`. The
      // flag is set before the parts are stopped because late paints, refreshes and frames check
      // it.
      if (isDisposed) return;
      isDisposed = true;
      view.dispose();
      model.stop();
      canvas.stop();
      sized.disconnect();
      root.remove();
      api.cursor?.(null);
      document.body.classList.remove('pt-open');
      api.release?.();
    },
  };
}
