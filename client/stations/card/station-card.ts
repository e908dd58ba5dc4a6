// The card of one mast: how far the model was off there on the shown day and over the season.
import { fmtDate } from '../../core/days/dates.ts';
import { button, h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { cm, signedCm } from '../../core/language/units.ts';
import { browserRuntime, type Clock } from '../../core/runtime.ts';
import { namePanel } from '../../look/panel-name.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { createHistory } from './history.ts';
import { COL } from './season-chart.ts';
import {
  biasWords,
  convDepth,
  conversionNote,
  errorWords,
  leadErr,
  type MeanStat,
  missingWords,
  type SeasonNumbers,
  type StationDay,
  seasonNumbers,
} from './season-day.ts';
import './station-card.css';

export interface StationCardOptions {
  /** Holds the element that the card fills. */
  readonly sheet: HTMLElement;
  /** The colour of words about an error in centimetres. */
  errColor(error: number): string;
  /** A day to show on the map; the host tells the card when it is shown. */
  onPick(date: string): void;
  /** The days that the chart shows, whenever they may be others. */
  onView(days: readonly StationDay[]): void;
  onFly(): void;
  onShare(button: HTMLButtonElement): void;
}

export interface Season {
  readonly days: readonly StationDay[];
  readonly note: string;
}

export interface OpenedStation extends Season {
  /** The name of a mast whose record has none. */
  readonly label: string;
  /** The day whose errors the diamonds show, and the one on the map. */
  readonly shown: string;
  readonly mapDate: string | null;
}

/** What is left out stays as it was. */
export interface ShownStation extends Pick<OpenedStation, 'shown' | 'mapDate'>, Partial<Season> {
  /** The mast's record in the file of the shown day. */
  readonly s?: StationRecord;
}

/**
 * open comes first: until then the setters and refresh return without drawing, and id gives null.
 */
export interface StationCardControl {
  open(s: StationRecord, opened: OpenedStation): void;
  /** More of the season has been read. The reader's place in it is kept. */
  setSeries(season: Season): void;
  /** The reader's place in the season is kept. */
  setShown(news: ShownStation): void;
  /** Whether the map shows a depth there that stations have corrected. */
  setCorrected(isCorrected: boolean): void;
  refresh(): void;
  id(): string | null;
  close(): void;
}

/**
 * The card's one state. It is replaced by a new object on each change and not altered in place;
 * the render functions read from it alone what they show of the mast.
 */
interface Opened extends OpenedStation {
  readonly s: StationRecord;
  readonly isCorrected: boolean;
}

const PRODUCTS: Readonly<Record<string, string>> = {
  dezorozer_30m: '30\u00a0m',
  coarse_120m: '120\u00a0m coarse',
};

function metaOf({ network, z, lat, lon, product }: StationRecord): HTMLElement {
  // A height that is no finite number, null or a numeric string included, becomes a dash.
  const height = Number.isFinite(z) ? number(Math.round(Number(z))) : '–';
  const place = [lat, lon].map((deg) => Number(deg).toFixed(4)).join(', ');
  // hasOwn keeps out names that plain objects inherit, such as "constructor"; a product that is
  // not listed is left unsaid.
  const grid = Object.hasOwn(PRODUCTS, product) ? ` · ${t(PRODUCTS[product])}` : '';
  const about = [t('Station'), network, `${height}\u00a0m`, `${place}${grid}`].filter(Boolean);
  return h('small', '', about.join(' · '));
}

/** The big line, and what it means. */
function verdict(day: StationDay | undefined): { head: string; why: string } {
  // The order of the tests matters. A day still unread, or lost, has no file in hand either, so it
  // must be caught before the next test calls it unpublished. That test also takes a day that is
  // not in the season at all.
  if (day?.missing) return { head: missingWords(day.missing), why: '' };
  if (!day?.file) {
    return {
      head: t('no station file for this day'),
      why: t('Stations are graded the morning after, so this day has no masts published yet.'),
    };
  }
  const error = leadErr(day);
  // Compared with null because an error of 0 is a grade, and the best one.
  if (error !== null) {
    return {
      head: errorWords(error),
      why: t(
        day.ec === null
          ? 'Raw: this mast has no point conversion, so nothing is removed from the model’s value.'
          : 'With this mast’s point conversion removed, against the reading of the day.',
      ),
    };
  }
  const { rel = 0 } = day;
  if (rel > 0) {
    return {
      head: t('Forecast day'),
      why: t('There is no reading yet; the mast is graded the morning after.'),
    };
  }
  // A reading can still come for today and yesterday (rel 0 and -1), so these are "not graded
  // yet"; from rel -2 on the mast is taken to have sent none. A day without rel counts as today.
  return rel <= -2
    ? { head: t('Not graded'), why: t('This mast sent no reading for this day.') }
    : {
        head: t('Not graded yet'),
        why: t('The mast’s reading arrives the morning after the day.'),
      };
}

function tile(colour: string, name: string, value: string): HTMLElement {
  const bar = h('i');
  bar.style.background = colour;
  return h('div', '', bar, h('small', '', t(name)), h('b', '', value));
}

function why(s: StationRecord, isOpen: boolean): HTMLElement {
  // Translates the term but not the rest, which has to arrive in the reader's language.
  const item = (term: string, rest: string) => h('li', '', h('b', '', t(term)), `: ${rest}`);
  const details = h(
    'details',
    'sc-why',
    h('summary', '', t('Why?')),
    h(
      'ul',
      '',
      item(
        'Point conversion',
        `${t('the part of the gap between the mast and the 30 m cell around it that belongs to the mast (a drift, a scoured knoll, a hut), learned from this mast’s other winters.')} ${conversionNote(s)}`,
      ),
      item(
        'Too deep / too shallow',
        t('positive means the model’s snow is deeper than the mast’s.'),
      ),
      item(
        'Diamonds',
        t('the map shows this same converted error: red = too shallow, blue = too deep.'),
      ),
    ),
  );
  details.open = isOpen;
  return details;
}

/**
 * Tells two kinds of nothing apart: a null stat means that the days have not been read, and gets
 * the unread nodes; a stat with n 0 means that they were read and none was graded.
 */
function statTile(name: string, stat: MeanStat | null, ...unread: readonly Node[]): HTMLElement {
  const head = h('small', '', t(name));
  if (!stat) return h('div', '', head, h('b', '', '–'), ...unread);
  const { n, bias, mae } = stat;
  if (bias === null)
    return h('div', '', head, h('b', '', '–'), h('small', '', t('no graded days (n 0)')));
  // Errors of +4, -2 and +1 give a bias of +1, because misses in opposite directions cancel, and a
  // MAE of 7 / 3, about 2.3, because there they don't.
  return h(
    'div',
    '',
    head,
    h('b', '', signedCm(bias)),
    h('small', '', `${t('bias')} · ${biasWords(bias)}`),
    h('b', '', cm(mae)),
    h('small', '', t('MAE · typical miss')),
    h('small', 'sc-n', t(n === 1 ? '{n} day graded' : '{n} days graded', { n: number(n) })),
  );
}

function rawLine({ key, raw }: SeasonNumbers): HTMLElement {
  if (key === 'er')
    return h('p', 'hint', t('This mast has no point conversion: these numbers are raw.'));
  // Has its own n: raw errors are averaged over the same graded days, but a day may have one kind
  // of error and lack the other.
  return h(
    'p',
    'hint',
    t('Raw, without the point conversion: bias'),
    ' ',
    h('b', '', signedCm(raw.bias)),
    ', MAE ',
    h('b', '', cm(raw.mae)),
    ' ',
    h('span', 'sc-whole', `(n ${number(raw.n)}).`),
  );
}

export function createStationCard(
  { sheet, errColor, onPick, onView, onFly, onShare }: StationCardOptions,
  clock: Clock = browserRuntime,
): StationCardControl {
  // Without an #stCard inside, the sheet itself is filled and scrolled.
  const host = sheet.querySelector<HTMLElement>('#stCard') ?? sheet;
  let opened: Opened | null = null;

  const actions = h('div', 'actions sc-actions');
  const error = h('section', 'sc-error');
  error.ariaLabel = t('error on the day shown on the map');
  const numbers = h('section', 'sc-numbers');
  numbers.ariaLabel = t('Season numbers');
  const foot = h('p', 'hint sc-foot');
  const history = createHistory({
    clock,
    errColor,
    onPick,
    onView,
    // A function and not a copy, so history gets the days and dates as they are when it asks.
    // Before the first mast is opened it gets an empty season.
    facts: () => ({
      days: opened?.days ?? [],
      shown: opened?.shown ?? '',
      mapDate: opened?.mapDate ?? null,
    }),
  });

  // Called by open alone, so a new record from setShown leaves the heading as it was. The buttons
  // are made anew and replace those of the mast before.
  function renderHead({ s, label }: Opened): void {
    namePanel(sheet, h('div', 'ovc-head', h('h2', '', s.name || label), metaOf(s)));
    const fly = h('button', 'btn', t('Fly to'));
    const share = h('button', 'btn', t('Share'));
    fly.addEventListener('click', () => onFly());
    share.addEventListener('click', () => onShare(share));
    actions.replaceChildren(fly, share);
  }

  function renderError(now: Opened): void {
    const day = now.days.find(({ date }) => date === now.shown);
    const lead = day ? leadErr(day) : null;
    const { head: words, why: meaning } = verdict(day);
    const big = h('p', 'sc-big', words);
    if (day?.file && lead !== null) big.style.color = errColor(lead);
    const date = fmtDate(now.shown, { weekday: 'long', day: 'numeric', month: 'long' });
    // Has to be read before replaceChildren throws the old details away; otherwise an explanation
    // that the reader has opened would fold up at each redraw.
    const isWhyOpen = error.querySelector('details')?.open === true;
    error.replaceChildren(
      h('div', 'sc-head', h('h3', '', t('Error')), h('span', '', date)),
      big,
      h('p', 'hint', meaning),
      ...(now.isCorrected
        ? [
            h(
              'p',
              'hint',
              t(
                'The map shows the station-corrected forecast here. This card grades the plain one.',
              ),
            ),
          ]
        : []),
      ...(day?.file ? valuesOf(day) : []),
      h('p', 'hint', `${t('error')} = `, h('code', '', t('(model − point conversion) − observed'))),
      why(now.s, isWhyOpen),
    );
  }

  function valuesOf(day: StationDay): HTMLElement[] {
    const { cv, ec, er } = day;
    // The raw error is added just where the converted one leads; without ec it is already the big
    // line. With a model of 120 cm, a conversion of 15 and a reading of 100, the card leads with
    // 120 − 15 − 100 = +5 and names +20 as raw.
    const hasBoth = ec !== null && er !== null;
    return [
      h(
        'div',
        'sc-tiles',
        tile(COL.obs, 'Observed', cm(day.obs)),
        tile(COL.mod, 'Model at the mast', cm(day.mod)),
        tile(COL.conv, 'Model, converted', cm(convDepth(day))),
      ),
      h(
        'p',
        'hint',
        t('Point conversion of this mast:'),
        ' ',
        cv === null ? t('none') : h('b', '', signedCm(cv)),
        hasBoth && ` · ${t('raw error')} `,
        hasBoth && h('b', '', signedCm(er)),
      ),
    ];
  }

  /** Of the season, once somebody has had it read. */
  function renderNumbers({ days }: Opened): void {
    const found = seasonNumbers(days);
    const { graded, season, last } = found;
    const date = (day: StationDay) => fmtDate(day.date, { day: 'numeric', month: 'short' });
    // The span of the counted days. "Nothing graded" needs a season that has been read; while
    // season is null, nothing is claimed and the place stays empty.
    const when = graded.length
      ? `${date(graded[0])} – ${date(graded[graded.length - 1])}`
      : season && t('nothing graded');
    // Counts lost days along with unread ones, as both carry a missing mark.
    const unread = days.filter(({ missing }) => missing).length;
    numbers.replaceChildren(
      h('div', 'sc-head', h('h3', '', t('Season numbers')), h('span', '', when)),
      h(
        'div',
        'sc-stats',
        statTile(
          'Season',
          season,
          h('small', '', t('{n} days not loaded yet', { n: number(unread) })),
          button(t('Load the season'), 'sc-btn', history.showSeason),
        ),
        statTile('Last 7 days', last),
      ),
      ...(graded.length ? [rawLine(found)] : []),
      h(
        'p',
        'hint',
        t(
          'Bias is the average signed miss (+ model too deep); MAE is the average size of the miss.',
        ),
      ),
    );
  }

  // Redraws everything below the buttons from the current state. The error part and the numbers
  // are built anew, so whatever must outlive a redraw has to be carried over, as renderError does
  // for its details.
  function render(): void {
    if (!opened) return;
    renderError(opened);
    history.render();
    renderNumbers(opened);
    foot.textContent = opened.note;
    foot.hidden = !opened.note;
  }

  return {
    open(s, more) {
      // isCorrected starts as false for each mast, so the host has to call setCorrected after
      // open, not before.
      opened = { s, ...more, isCorrected: false };
      // Before anything changes: later it would have the page laid out once more.
      host.scrollTop = 0;
      renderHead(opened);
      // Removes the last mast's details, from which renderError would otherwise take over whether
      // "Why?" is open.
      error.replaceChildren();
      host.replaceChildren(actions, error, history.element, numbers, foot);
      // By now opened holds the new mast, so history finds its days if it asks for the facts.
      history.goHome();
      render();
    },

    setSeries(season) {
      if (!opened) return;
      opened = { ...opened, ...season };
      render();
    },

    setShown(news) {
      if (!opened) return;
      // A key that is left out keeps its old value, but one passed as undefined overwrites it, so
      // news must omit what has not changed.
      opened = { ...opened, ...news };
      history.reveal();
      render();
    },

    setCorrected(isCorrected) {
      // An unchanged answer costs no redraw, and a changed one touches just the error part, the
      // one place where it is mentioned.
      if (!opened || opened.isCorrected === isCorrected) return;
      opened = { ...opened, isCorrected };
      renderError(opened);
    },

    refresh: render,
    // close leaves opened in place, so this still gives the last mast's id after closing.
    id: () => opened?.s.id ?? null,
    close: history.rest,
  };
}
