// What the figure says of the line, of its weather and of itself.

import { fmtDate } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDist } from '../../core/language/measures.ts';
import { clockText } from '../../weather/clock/clock-text.ts';
import { MODEL_BY_ID } from '../../weather/models.ts';
import { coverageText } from '../forcing/cache.ts';
import type { PisteGeometry, PistePlan } from '../line/plan.ts';
import { CONFIG } from '../model/config.ts';
import { SUN_KEY } from '../sun/sun-colour.ts';
import type { LineView } from '../view/line-view.ts';
import { COLOUR } from './temp-panel.ts';

const DEG = 180 / Math.PI;
/**
 * Read once, when the module loads; without an ensemble for `ifs` in the table the name is left
 * blank instead of failing.
 */
const ENSEMBLE = MODEL_BY_ID.ifs.ens?.label ?? '';
/**
 * Marks a button by an attribute, because its label changes with the language and can't identify
 * it.
 */
const RETRY = 'data-retry';

/**
 * An empty name falls through to the general words too, and any kind other than 'piste' is called
 * a route.
 */
export const nameOf = ({ name, kind }: PisteGeometry): string =>
  name || t(kind === 'piste' ? 'this piste' : 'this route');

const note = (...children: (Node | string)[]) => h('p', 'pt-note', ...children);
const warning = (...children: (Node | string)[]) => h('p', 'pt-warn', ...children);

/**
 * No listener is attached here: whoever handles the click has to recognise the button through
 * `isRetry`.
 */
export function retryButton(label: string): HTMLButtonElement {
  const button = h('button', 'btn', label);
  button.setAttribute(RETRY, '');
  return button;
}
export const isRetry = (button: Element): boolean => button.hasAttribute(RETRY);

export interface ShownInstant {
  /**
   * When this is null, `minutes` is not read and the subtitle says that no day is selected.
   */
  readonly date: string | null;
  readonly minutes: number;
  /** The forecast tells of it, and it has passed. */
  readonly isPast: boolean;
}

/**
 * Gives loose nodes and strings for the caller to put into an element. The strings carry their own
 * spaces and separators, so the order of the parts matters.
 */
export function subtitle(
  { date, minutes, isPast }: ShownInstant,
  steepest?: PistePlan['steepest'],
): (Node | string)[] {
  const ensemble = h('b', '', ENSEMBLE);
  ensemble.style.color = COLOUR;
  const when = date ? `${fmtDate(date)} ${clockText(minutes)}` : t('No day selected');
  const parts: (Node | string)[] = [ensemble, ` ${t('(ECMWF’s ensemble)')} · ${when}`];
  if (isPast) parts.push(' ', h('b', '', t('(model-derived past hour, not a measurement)')));
  // The slope is an angle in radians: 0.5 gives 28.65 and is shown as 29°. Without a steepest
  // place the whole phrase is dropped.
  if (steepest) {
    parts.push(
      ` · ${t('steepest')} `,
      h('b', '', `${Math.round(DEG * steepest.slope)}°`),
      ` ${t('at {distance}', { distance: fmtDist(steepest.s) })}`,
    );
  }
  const how = t(
    'Drag across the sun picture or the slider for the hour; the arrows change the day.',
  );
  return [...parts, `. ${how}`];
}

/** Above the figure, while the sky is the terrain's alone. */
export function weatherLine({ weather }: LineView): HTMLElement | null {
  // The answer is looked at before the state. Once there is one this line is gone, even after a
  // failed refresh, and `freshness` speaks instead; at most one of the two shows, so there are
  // never two retry buttons from them.
  const { state, answer, reason } = weather;
  if (answer) return null;
  if (state === 'error') {
    return warning(
      t(
        'The weather forecast could not be read ({reason}). The sun and shade below come from the terrain alone, without cloud; the weather and the snow temperature need the forecast. Trying again by itself.',
        { reason: t(reason) },
      ),
      ' ',
      retryButton(t('Try again now')),
    );
  }
  if (state === 'absent') {
    return note(
      t(
        'This map has no weather forecast for slopes: sun and shade come from the terrain alone, without cloud.',
      ),
    );
  }
  // The forecast was reached but gives no usable members, so this tells the reason and, unlike the
  // error above, offers no button.
  if (state === 'nospread') {
    return warning(
      t(
        'No usable {model} members right now ({reason}). The sun and shade below come from the terrain alone, without cloud.',
        { model: ENSEMBLE, reason: t(reason) },
      ),
    );
  }
  // Whatever state is left counts as still reading, so a new state needs its own branch above or
  // it will be told as loading.
  return note(
    t(
      'Reading the {model} weather forecast… The sun and shade below come from the terrain alone until it arrives.',
      { model: ENSEMBLE },
    ),
  );
}

/**
 * One and many have separate sentences so that each can be translated whole; a count of zero adds
 * nothing.
 */
function groundNote({ samples, track, coverage, ambiguous }: PistePlan): HTMLElement {
  const gaps = track.gaps.length;
  const parts = [
    t('{n} model points along {length}', { n: samples.length, length: fmtDist(track.total) }),
  ];
  if (gaps === 1) parts.push(`, ${t('1 gap between disconnected segments')}`);
  if (gaps > 1) parts.push(`, ${t('{n} gaps between disconnected segments', { n: gaps })}`);
  // The coverage is a share from 0 to 1: 0.934 is told as 93 %.
  const percent = Math.round(100 * coverage);
  parts.push(`; ${t('terrain read for {p} % of the line', { p: percent })}`);
  if (ambiguous === 1) parts.push(`; ${t('1 ambiguous join left as breaks')}`);
  if (ambiguous > 1) {
    parts.push(`; ${t('{n} ambiguous joins left as breaks', { n: ambiguous })}`);
  }
  // Joined without a separator, since each part after the first brings its own comma or semicolon.
  return note(`${parts.join('')}.`);
}

/**
 * The counterpart of `weatherLine`: null until there is an answer, a plain note while it is
 * current, and a warning with a retry button once it is stale.
 */
function freshness({ weather }: LineView): HTMLElement | null {
  const { answer, state, reason } = weather;
  if (!answer) return null;
  const coverage = coverageText(answer.parsed, answer.fetchedAt);
  if (!answer.stale) return note(`${coverage}.`);
  // The reason belongs to a failed request, so it is added only in the error state; a stale answer
  // in another state is told without one. The space in front is part of the text, so nothing is
  // left over when it is empty.
  const why = state === 'error' ? ` (${t(reason)})` : '';
  return warning(
    t(
      'The weather could not be refreshed{why}: this is the same route’s last forecast ({coverage}). Trying again by itself.',
      { why, coverage },
    ),
    ' ',
    retryButton(t('Try again now')),
  );
}

export function about(): HTMLElement {
  // The order of the texts matters, as they are taken apart by position: the introduction, what is
  // not modelled, and the closing remark. They are translated at each call, not when the module
  // loads.
  const [first, ...others] = [
    t(
      'An uncalibrated implementation of the published PISTE snow-column physics (2014): sun with terrain shade, longwave from sky and terrain, wind-driven sensible and humidity-driven latent heat, conduction, melt at 0 °C, and water that refreezes. The paper reports a mean error of 0.75 °C (RMSE 0.86 °C) for four clear days at one groomed alpine site with its own weather observations; how exact the model is along a whole course with forecast weather has not been established.',
    ),
    t(
      'water injection, salting, chemical treatment, trees, buildings and snowmaking infrastructure; shade comes from the terrain model only (about 30 m, 5 m where baked). Unknown preparation is folded into the band.',
    ),
    t(
      'The model is uncalibrated, and would be simple to tune with a small database of infrared surface readings: all its parameters stand in one place. The first hours before now are model-derived forecasts, not measurements.',
    ),
  ];
  const [limits, last] = others;
  return h(
    'details',
    'pt-about',
    h('summary', '', t('About this estimate')),
    h('p', '', first!),
    h('p', '', h('b', '', t('Not modelled:')), ` ${limits}`),
    h('p', '', last!),
  );
}

/** `explanation` stays as the reader has left it. */
export function tail(view: LineView, explanation: HTMLElement): Node[] {
  const { plan } = view.ground;
  const source = t('Weather: {source} ECMWF IFS ensemble members. Model {version}.', {
    source: 'Open-Meteo (CC BY 4.0)',
    version: CONFIG.version,
  });
  // The same explanation element is passed through on each call, since a `details` element keeps
  // its open state in itself and a rebuilt one would close. Ground and freshness may be null and
  // are filtered out, so the caller can append the list as it is.
  return [plan && groundNote(plan), freshness(view), explanation, h('p', 'pt-src', source)].filter(
    (part) => part !== null,
  );
}

/**
 * Median and range share one colour and differ only in opacity, 1 against 0.35, so the key has to
 * follow the figure if either changes.
 */
function swatch(opacity: number): HTMLElement {
  const colour = h('i');
  colour.style.background = COLOUR;
  colour.style.opacity = String(opacity);
  return colour;
}

/** `members` is 0 before the first case has come. */
export function keys(members: number, isComplete: boolean): Node[] {
  // Colours and labels both come from `SUN_KEY` in its own order, left to right, which keeps each
  // label on the side of its colour. The gradient spreads the colours evenly.
  const bar = h('i');
  bar.style.background = `linear-gradient(to right, ${SUN_KEY.map(([, colour]) => colour).join()})`;
  const labels = h('span', '', ...SUN_KEY.map(([label]) => h('span', '', t(label))));
  // Before the first case the count is left out, so that the key never speaks of a median of 0
  // members.
  const middle = members
    ? t('Snow surface, median of {n} members, weather only', { n: members })
    : t('Snow surface, median, weather only');
  // The range can still widen while preparation cases arrive, because the band takes the outermost
  // values of all the results so far. The wording says so until the set is complete.
  const range =
    members && !isComplete ? t('Likely range (adding preparation cases…)') : t('Likely range');
  // Zero means that nothing has come yet, which is not the same as too few, so it gives no remark.
  const isFew = members > 0 && members < CONFIG.ensemble.minMembers;
  const spread = isFew ? ` ${t('(too few members for an interval)')}` : '';
  return [
    h('div', 'pt-skey', bar, labels),
    h('div', 'pt-key', h('span', '', swatch(1), middle), h('span', '', swatch(0.35), range)),
    note(
      t(
        'The sun is the direct beam on each point’s own slope under its terrain horizon (brighter = stronger), greyed by the forecast cloud. The temperature band combines two unknowns: the spread of the ensemble members{spread} (10th to 90th percentile) and how the piste was prepared (weather only, groomed overnight, technical snow, or both). It is not an error bar on the snow model. If it was groomed overnight, expect the surface a little colder than the line.',
        { spread },
      ),
    ),
  ];
}
